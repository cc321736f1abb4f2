import { installWithApt, onPath } from './chromium.ts'

/** Safari's engine for journeys, as Debian and its relatives have it, with a screen to draw on. */
const PROGRAMS = ['WebKitWebDriver', 'Xvfb']

export const hasWebKit = () => PROGRAMS.every((program) => onPath(program))

/** Installs the engine where there is none. Machines that can't have it do without. */
export function ensureWebKit(): void {
  if (hasWebKit()) return
  console.log("Safari's engine is not on this machine; installing it.")
  installWithApt('webkit2gtk-driver', 'xvfb')
}
