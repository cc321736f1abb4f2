/*
 * Adds the shared gift card form to the dialog's panels on import.
 */
import { giftCardPanel } from '../../../shared/money/gift-card-panel.ts'
import { providePanel } from './panels.ts'

providePanel({ key: 'Gift card', label: 'Gift card', icon: 'gift', order: 50, open: giftCardPanel })
