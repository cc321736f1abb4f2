import { Capacitor } from '@capacitor/core'
import { Directory, Encoding, Filesystem } from '@capacitor/filesystem'
import { Share } from '@capacitor/share'
import { isNative } from './native.ts'

const canShare = isNative && ['Filesystem', 'Share'].every(Capacitor.isPluginAvailable)

/** Hands a text to the person as a file: a download in browsers; the phone shell has none and offers to share it. */
export async function saveFile(name: string, text: string, type: string): Promise<void> {
  if (!canShare) return download(name, new Blob([text], { type: `${type};charset=utf-8` }))
  const { uri } = await Filesystem.writeFile({
    path: name,
    data: text,
    directory: Directory.Cache,
    encoding: Encoding.UTF8,
  })
  await Share.share({ title: name, files: [uri] }).catch((error) => {
    // Leaving the share sheet is no failure.
    if (!/cancell?ed/i.test(String(error?.message))) throw error
  })
}

function download(name: string, file: Blob): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 1000)
}
