/*
 * Turns raw SVG files into icons that can be drawn by name, either as a lit template or as markup
 * text. While the module loads, `inner` cuts each file down to its shapes and `ICONS` keeps them
 * as strings. `svg` wraps such a string in a fresh `<svg>` tag, and `icon` makes a template of
 * that text and keeps it in `drawn` for later calls. `drawn` is a constant set up below `icon`, so
 * `icon` can run only once this module has finished loading; a call during a circular import would
 * throw.
 */
import type { TemplateResult } from 'lit-html'
import { html, unsafeStatic } from 'lit-html/static.js'
import arrowDownUp from 'lucide-static/icons/arrow-down-up.svg?raw'
import arrowLeft from 'lucide-static/icons/arrow-left.svg?raw'
import badgePercent from 'lucide-static/icons/badge-percent.svg?raw'
import ban from 'lucide-static/icons/ban.svg?raw'
import banknote from 'lucide-static/icons/banknote.svg?raw'
import bell from 'lucide-static/icons/bell.svg?raw'
import building2 from 'lucide-static/icons/building-2.svg?raw'
import calendar from 'lucide-static/icons/calendar.svg?raw'
import calendarCheck from 'lucide-static/icons/calendar-check.svg?raw'
import calendarPlus from 'lucide-static/icons/calendar-plus.svg?raw'
import calendarRange from 'lucide-static/icons/calendar-range.svg?raw'
import camera from 'lucide-static/icons/camera.svg?raw'
import car from 'lucide-static/icons/car.svg?raw'
import caravan from 'lucide-static/icons/caravan.svg?raw'
import chartColumn from 'lucide-static/icons/chart-column.svg?raw'
import check from 'lucide-static/icons/check.svg?raw'
import chevronDown from 'lucide-static/icons/chevron-down.svg?raw'
import chevronLeft from 'lucide-static/icons/chevron-left.svg?raw'
import chevronRight from 'lucide-static/icons/chevron-right.svg?raw'
import chevronUp from 'lucide-static/icons/chevron-up.svg?raw'
import circleDollarSign from 'lucide-static/icons/circle-dollar-sign.svg?raw'
import circlePlus from 'lucide-static/icons/circle-plus.svg?raw'
import clipboardList from 'lucide-static/icons/clipboard-list.svg?raw'
import clock from 'lucide-static/icons/clock.svg?raw'
import copy from 'lucide-static/icons/copy.svg?raw'
import creditCard from 'lucide-static/icons/credit-card.svg?raw'
import download from 'lucide-static/icons/download.svg?raw'
import ellipsis from 'lucide-static/icons/ellipsis.svg?raw'
import eye from 'lucide-static/icons/eye.svg?raw'
import eyeOff from 'lucide-static/icons/eye-off.svg?raw'
import fileText from 'lucide-static/icons/file-text.svg?raw'
import gift from 'lucide-static/icons/gift.svg?raw'
import globe from 'lucide-static/icons/globe.svg?raw'
import history from 'lucide-static/icons/history.svg?raw'
import image from 'lucide-static/icons/image.svg?raw'
import info from 'lucide-static/icons/info.svg?raw'
import layers from 'lucide-static/icons/layers.svg?raw'
import link from 'lucide-static/icons/link.svg?raw'
import list from 'lucide-static/icons/list.svg?raw'
import lock from 'lucide-static/icons/lock.svg?raw'
import logOut from 'lucide-static/icons/log-out.svg?raw'
import mail from 'lucide-static/icons/mail.svg?raw'
import map from 'lucide-static/icons/map.svg?raw'
import mapPin from 'lucide-static/icons/map-pin.svg?raw'
import megaphone from 'lucide-static/icons/megaphone.svg?raw'
import menu from 'lucide-static/icons/menu.svg?raw'
import messageSquare from 'lucide-static/icons/message-square.svg?raw'
import minus from 'lucide-static/icons/minus.svg?raw'
import moon from 'lucide-static/icons/moon.svg?raw'
import motorbike from 'lucide-static/icons/motorbike.svg?raw'
import navigation from 'lucide-static/icons/navigation.svg?raw'
import parcel from 'lucide-static/icons/package.svg?raw'
import palette from 'lucide-static/icons/palette.svg?raw'
import pencil from 'lucide-static/icons/pencil.svg?raw'
import phone from 'lucide-static/icons/phone.svg?raw'
import plane from 'lucide-static/icons/plane.svg?raw'
import play from 'lucide-static/icons/play.svg?raw'
import plus from 'lucide-static/icons/plus.svg?raw'
import receiptText from 'lucide-static/icons/receipt-text.svg?raw'
import refreshCw from 'lucide-static/icons/refresh-cw.svg?raw'
import repeat from 'lucide-static/icons/repeat.svg?raw'
import route from 'lucide-static/icons/route.svg?raw'
import sailboat from 'lucide-static/icons/sailboat.svg?raw'
import scanBarcode from 'lucide-static/icons/scan-barcode.svg?raw'
import search from 'lucide-static/icons/search.svg?raw'
import send from 'lucide-static/icons/send.svg?raw'
import settings from 'lucide-static/icons/settings.svg?raw'
import shieldCheck from 'lucide-static/icons/shield-check.svg?raw'
import slidersHorizontal from 'lucide-static/icons/sliders-horizontal.svg?raw'
import star from 'lucide-static/icons/star.svg?raw'
import stickyNote from 'lucide-static/icons/sticky-note.svg?raw'
import store from 'lucide-static/icons/store.svg?raw'
import sun from 'lucide-static/icons/sun.svg?raw'
import tag from 'lucide-static/icons/tag.svg?raw'
import trash2 from 'lucide-static/icons/trash-2.svg?raw'
import triangleAlert from 'lucide-static/icons/triangle-alert.svg?raw'
import truck from 'lucide-static/icons/truck.svg?raw'
import user from 'lucide-static/icons/user.svg?raw'
import users from 'lucide-static/icons/users.svg?raw'
import usersRound from 'lucide-static/icons/users-round.svg?raw'
import x from 'lucide-static/icons/x.svg?raw'
import zap from 'lucide-static/icons/zap.svg?raw'

/** The product's icons under the names that screens use. One outline style, sized and coloured by `theme.css`. */
const ICONS = {
  activity: inner(history),
  add: inner(circlePlus),
  back: inner(arrowLeft),
  ban: inner(ban),
  bell: inner(bell),
  boat: inner(sailboat),
  bolt: inner(zap),
  box: inner(parcel),
  building: inner(building2),
  cal: inner(calendar),
  calcheck: inner(calendarCheck),
  camera: inner(camera),
  car: inner(car),
  caravan: inner(caravan),
  card: inner(creditCard),
  cash: inner(banknote),
  chart: inner(chartColumn),
  check: inner(check),
  chev: inner(chevronDown),
  chevl: inner(chevronLeft),
  chevr: inner(chevronRight),
  chevu: inner(chevronUp),
  clock: inner(clock),
  copy: inner(copy),
  discount: inner(badgePercent),
  dollar: inner(circleDollarSign),
  download: inner(download),
  edit: inner(pencil),
  estimate: inner(fileText),
  event: inner(calendarPlus),
  eye: inner(eye),
  eyeoff: inner(eyeOff),
  filter: inner(slidersHorizontal),
  gift: inner(gift),
  globe: inner(globe),
  image: inner(image),
  info: inner(info),
  jobs: inner(clipboardList),
  layers: inner(layers),
  link: inner(link),
  list: inner(list),
  lock: inner(lock),
  mail: inner(mail),
  map: inner(map),
  megaphone: inner(megaphone),
  menu: inner(menu),
  message: inner(messageSquare),
  miles: inner(route),
  minus: inner(minus),
  moon: inner(moon),
  moto: inner(motorbike),
  more: inner(ellipsis),
  nav: inner(navigation),
  note: inner(stickyNote),
  out: inner(logOut),
  palette: inner(palette),
  phone: inner(phone),
  pin: inner(mapPin),
  plane: inner(plane),
  play: inner(play),
  plus: inner(plus),
  private: inner(eyeOff),
  products: inner(parcel),
  receipt: inner(receiptText),
  refresh: inner(refreshCw),
  repeat: inner(repeat),
  scan: inner(scanBarcode),
  schedule: inner(calendarRange),
  search: inner(search),
  send: inner(send),
  settings: inner(settings),
  shield: inner(shieldCheck),
  shop: inner(store),
  sort: inner(arrowDownUp),
  star: inner(star),
  sun: inner(sun),
  tag: inner(tag),
  team: inner(usersRound),
  trash: inner(trash2),
  truck: inner(truck),
  user: inner(user),
  users: inner(users),
  warn: inner(triangleAlert),
  x: inner(x),
}

/**
 * Derived from the table, so a new entry there is accepted everywhere at once, and removing one
 * makes its literal uses fail type checking. Two names may share a drawing, as `box` and
 * `products` do, and each still gets its own cached template.
 */
export type IconName = keyof typeof ICONS
/**
 * The empty string is the default size and adds no class; the others end up as `icon-sm` and
 * `icon-lg`.
 */
export type IconSize = '' | 'sm' | 'lg'

/** A decorative icon; the control around it carries the name that people hear. */
export function icon(name: IconName, size: IconSize = ''): TemplateResult {
  // Name and size together decide the drawing, so both belong in the key: `icon('car', 'sm')` is
  // kept under 'car sm' and `icon('car')` under 'car ' with a trailing space. Both parts come from
  // fixed sets, which bounds the map, so nothing is ever evicted.
  const key = `${name} ${size}`
  const known = drawn.get(key)
  // The same result object may stand in many places at once, because lit clones the DOM from its
  // template for each of them.
  if (known) return known
  // An ordinary value would be escaped and shown as text. A static one becomes part of the
  // template's own strings, so lit parses it as markup, and this template has no values left to
  // update. That is only right for text from a fixed set: each different string makes another
  // template that lit keeps.
  const drawing = html`${unsafeStatic(svg(name, size ? `icon-${size}` : ''))}`
  drawn.set(key, drawing)
  return drawing
}

/** Each icon is a template of its own, read once: lists draw thousands of them. */
const drawn = new Map<string, TemplateResult>()

/** The same as markup text, for places that are not drawn by templates. */
export function svg(name: IconName, className = ''): string {
  // The file's own opening tag is gone, so the view box has to be stated again; without it the
  // shapes would not scale with the icon. `className` goes into the attribute unescaped and must
  // hold plain class names without quotes. With 'icon-sm' the class reads "icon icon-sm". There is
  // no `xmlns`, which HTML doesn't need but a standalone SVG file would. Nothing is cached here:
  // each call builds the string anew.
  return `<svg class="icon ${className}" viewBox="0 0 24 24" aria-hidden="true">${ICONS[name]}</svg>`
}

/** The shapes alone: the files bring their own size, colour and licence line. */
function inner(file: string): string {
  // Looks for '<svg' first, because a comment before it has a '>' of its own. In `<!--c--><svg
  // a="1"><path/></svg>` the tag starts at 8 and its '>' is at 18, so the cut runs from 19 to the
  // closing tag at 26 and leaves `<path/>`. This relies on the opening tag having no '>' inside an
  // attribute value. A text without these marks raises no error here; it would just yield a wrong
  // piece.
  return file.slice(file.indexOf('>', file.indexOf('<svg')) + 1, file.lastIndexOf('</svg>')).trim()
}
