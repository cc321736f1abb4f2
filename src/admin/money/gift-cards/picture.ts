import { html, type TemplateResult } from 'lit-html'
import { mayNotSeePrices } from '../../../shared/business/money.ts'
import { type GiftCardPicture, svg, titles } from '../../../shared/money/giftcard-themes.ts'
import { APP_CONFIG } from '../../../shared/platform/config.ts'
import { saveFile } from '../../../shared/platform/save-file.ts'
import type { GiftCard } from './cards.ts'

type Pictured = Pick<GiftCardPicture, 'theme' | 'name' | 'amount' | 'code' | 'width'>

/** As an image of its own, so that cards with the same design don't share each other's colours and shapes. */
function pictureAddress(card: Pictured): string {
  const { name, primary_color, secondary_color } = APP_CONFIG.settings ?? {}
  const brand = { businessName: name, primary: primary_color, secondary: secondary_color }
  // Half a character, as other programs store them, can't stand in an address.
  const drawn = svg({ ...brand, ...card }).replace(/\p{Surrogate}/gu, '')
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(drawn)}`
}

/** What a card looks like in its customer's hands. */
export function giftPicture(card: Pictured, alt = ''): TemplateResult {
  return html`<img class="gc-picture" src=${pictureAddress(card)} alt=${alt} width="600" height="375" />`
}

export const pictureOf = ({ theme, name, initial_amount }: GiftCard): Pictured => ({
  theme,
  name,
  amount: mayNotSeePrices() ? null : initial_amount,
})

export const pictureAlt = ({ theme }: GiftCard) =>
  `${Object.entries(titles).find(([key]) => key === theme)?.[1] ?? titles.none} card`

/** The picture with its code, to print or to hand on. */
export async function downloadCard(card: GiftCard): Promise<void> {
  const image = new Image()
  image.src = pictureAddress({ ...pictureOf(card), code: card.code, width: 1200 })
  await image.decode()
  const canvas = document.createElement('canvas')
  canvas.width = 1200
  canvas.height = 750
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height)
  const file = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!file) throw new Error('The browser gave no picture.')
  await saveFile(`gift-card-${card.code.slice(-4)}.png`, file)
}
