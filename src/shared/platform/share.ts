import { Capacitor } from '@capacitor/core'
import { Share } from '@capacitor/share'
import { isNative } from './native.ts'

/** Whether the device has a sheet that hands a link to other apps. */
export const canShare = isNative ? Capacitor.isPluginAvailable('Share') : 'share' in navigator

export async function share(link: { title: string; text: string; url: string }): Promise<void> {
  // Leaving the sheet is no failure.
  await Share.share(link).catch(() => undefined)
}
