import './edit-sheet.css'

export { switchRow } from '../fields/switch.ts'
/** The one way to edit something: a bottom sheet on phones, a dialog on wider screens. */
export { adopt } from './edit-sheet/adopt.ts'
export { type ConfirmOptions, confirm } from './edit-sheet/confirm.ts'
export { clearFieldErrors, ifRefused, setFieldError } from './edit-sheet/errors.ts'
export { type FieldOptions, field, typedInto } from './edit-sheet/fields.ts'
export { open, type SheetHandle, type SheetOptions, type Work } from './edit-sheet/sheet.ts'
export { snapshot } from './edit-sheet/snapshot.ts'
export { top } from './edit-sheet/stack.ts'
