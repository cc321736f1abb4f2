import { Capacitor } from '@capacitor/core'
import { Directory, Encoding, Filesystem } from '@capacitor/filesystem'
import { isNative } from './native.ts'
import { canShare, share } from './share.ts'

const sharesFiles = isNative && canShare && Capacitor.isPluginAvailable('Filesystem')

/** Hands something to the person as a file: a download in browsers; the phone shell has none and offers to share it. */
export async function saveFile(name: string, content: string | Blob, type = 'text/plain'): Promise<void> {
  // Without the mark, spreadsheets read "SiobhÃ¡n".
  const data = type === 'text/csv' ? `\ufeff${content}` : content
  if (!sharesFiles)
    return download(name, typeof data === 'string' ? new Blob([data], { type: `${type};charset=utf-8` }) : data)
  const { uri } = await Filesystem.writeFile({
    path: name,
    directory: Directory.Cache,
    ...(typeof data === 'string' ? { data, encoding: Encoding.UTF8 } : { data: await base64(data) }),
  })
  await share({ title: name, files: [uri] })
}

/** The only form in which the phone takes anything but text. */
function base64(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^.*,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}

function download(name: string, file: Blob): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 5000)
}
