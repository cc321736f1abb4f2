/*
 * Opens a full-page dialog with the camera's picture and looks at it again and again until a
 * barcode yields a VIN. Finding one, leaving and failing all end in `close`, which undoes
 * everything and settles the promise once. `isOpen` is the state shared by the steps that wait:
 * each checks it after waiting, since the person may have left meanwhile.
 */
import './vin-camera.css'
import { html, render } from 'lit-html'
import { vinFrom } from '../rules/vehicles/vehicle-info.ts'
import { pushLayer } from '../ui/layers/layers.ts'
import { rememberOpener } from '../ui/layers/opener.ts'

export interface Scanned {
  vin: string | null
  /** What to tell the person. Nothing when they left by themselves. */
  problem?: string
}

/** Newer than the language's own types of the web view. */
interface BarcodeDetector {
  detect(source: HTMLVideoElement): Promise<{ rawValue: string }[]>
}
declare const BarcodeDetector: new (options: { formats: string[] }) => BarcodeDetector

const FORMATS = ['code_39', 'code_128', 'data_matrix', 'qr_code']
/**
 * Counted from the end of one look to the start of the next, so two looks never overlap.
 */
const NEXT_LOOK_MS = 120
const AFTER_FAILURE_MS = 250

/**
 * Tells only that the browser has both features. Permission is asked for when a scan starts.
 */
export const canUseCamera = (): boolean =>
  'BarcodeDetector' in globalThis && Boolean(navigator.mediaDevices?.getUserMedia)

/** Shows the camera's picture over the whole page until it holds a VIN or the person leaves. */
export function scanWithCamera(): Promise<Scanned> {
  return new Promise((resolve) => {
    const returnFocus = rememberOpener()
    const root = document.createElement('div')
    let stream: MediaStream | undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    let isOpen = true

    const close = (scanned: Scanned = { vin: null }) => {
      // Later calls do nothing, so a failure that arrives after the person left can't change the
      // result.
      if (!isOpen) return
      isOpen = false
      clearTimeout(timer)
      stopCamera(stream)
      removeLayer()
      root.remove()
      returnFocus()
      resolve(scanned)
    }

    const look = async (detector: BarcodeDetector, video: HTMLVideoElement) => {
      let wait = NEXT_LOOK_MS
      try {
        const codes = await detector.detect(video)
        const vin = codes.map(({ rawValue }) => vinFrom(rawValue)).find(Boolean)
        if (vin) close({ vin })
      } catch {
        // The picture is not there yet.
        wait = AFTER_FAILURE_MS
      }
      // After a find, `close` has already cleared `isOpen`, so no further look is planned.
      if (isOpen) timer = setTimeout(look, wait, detector, video)
    }

    const start = async () => {
      const detector = newDetector()
      if (!detector) return close()
      try {
        // `facingMode` given this way is a wish, not a demand: a device without a rear camera
        // still offers another one.
        stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' }, audio: false })
        // The person may have left while the browser asked them for the camera.
        if (!isOpen) return stopCamera(stream)
        const video = root.querySelector('video')!
        video.srcObject = stream
        await video.play()
        await look(detector, video)
      } catch {
        // Reached for a refused permission, but also when there is no camera or the picture won't
        // play.
        close({ vin: null, problem: 'Allow the camera to scan. Or type the VIN.' })
      }
    }

    Object.assign(root, { className: 'vs', role: 'dialog', ariaModal: 'true', ariaLabel: 'Scan VIN', tabIndex: -1 })
    render(view(close), root)
    document.body.append(root)
    const removeLayer = pushLayer({ box: root, onEscape: close, onBack: close })
    root.focus({ preventScroll: true })
    // Has to come last: without a detector it calls `close` at once, and that needs `removeLayer`
    // to be set.
    void start()
  })
}

/**
 * The click handler calls `close` without arguments, so the event isn't mistaken for a scan
 * result.
 */
const view = (close: () => void) => html`
  <video muted playsinline></video>
  <div class="vs-aim"></div>
  <p>Point the camera at the VIN barcode (door jamb or windshield)</p>
  <button type="button" class="btn" @click=${() => close()}>Cancel</button>
`

function newDetector(): BarcodeDetector | null {
  try {
    return new BarcodeDetector({ formats: FORMATS })
  } catch {
    return null
  }
}

/**
 * The stream is undefined when the dialog closes before the camera was granted.
 */
function stopCamera(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}
