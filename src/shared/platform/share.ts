import { Capacitor } from '@capacitor/core'
import { Share, type ShareOptions } from '@capacitor/share'
import { isNative } from './native.ts'

/** Whether the device can hand things on to its other apps. */
export const canShare = isNative ? Capacitor.isPluginAvailable('Share') : 'share' in navigator

/** Opens the device's share sheet. Leaving it is no failure. */
export async function share(options: ShareOptions): Promise<void> {
  await Share.share(options).catch((error) => {
    if (error?.name !== 'AbortError' && !/cancell?ed/i.test(String(error?.message))) throw error
  })
}
