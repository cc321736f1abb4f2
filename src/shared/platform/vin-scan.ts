import { Capacitor } from '@capacitor/core'
import {
  type BarcodeFormat,
  BarcodeScanner,
  GoogleBarcodeScannerModuleInstallState as InstallState,
} from '@capacitor-mlkit/barcode-scanning'
import { vinFrom } from '../rules/vehicles/vehicle-info.ts'
import { isNative, platform } from './native.ts'
import { canUseCamera, type Scanned, scanWithCamera } from './vin-camera.ts'
import { within } from './within.ts'

export { vinFrom }

/** Reads a VIN off its barcode: with the phone's own scanner in the phone shell, else with the browser's camera. */

const FORMATS = ['CODE_39', 'CODE_128', 'DATA_MATRIX', 'QR_CODE'] as BarcodeFormat[]
const INSTALL_LIMIT_MS = 30_000

const hasPhoneScanner = isNative && Capacitor.isPluginAvailable('BarcodeScanner')
let busy = false
let message = ''

export async function available(): Promise<boolean> {
  if (!hasPhoneScanner) return canUseCamera()
  return BarcodeScanner.isSupported().then(
    ({ supported }) => supported,
    () => false,
  )
}

/** Null when the person left or nothing could be read; `lastError` then knows what to tell them, if anything. */
export async function scan(): Promise<string | null> {
  if (busy) return null
  busy = true
  message = ''
  try {
    const scanned = hasPhoneScanner ? await scanWithPhone() : canUseCamera() ? await scanWithCamera() : { vin: null }
    message = scanned.problem ?? ''
    return scanned.vin
  } catch {
    message = "Couldn't scan. Type the VIN instead."
    return null
  } finally {
    busy = false
  }
}

export const lastError = (): string => message

async function scanWithPhone(): Promise<Scanned> {
  // Android's scanner belongs to the system and needs no permission, but may have to be fetched first.
  if (platform === 'android') await installScanner()
  else {
    const { camera } = await BarcodeScanner.requestPermissions()
    if (camera && camera !== 'granted' && camera !== 'limited') {
      return { vin: null, problem: 'Allow the camera for Tovrena in Settings to scan. Or type the VIN.' }
    }
  }
  const { barcodes } = await BarcodeScanner.scan({ formats: FORMATS })
  const vin = barcodes.map((code) => vinFrom(code.rawValue || code.displayValue)).find(Boolean) ?? null
  const isOther = !vin && barcodes.length > 0
  return { vin, problem: isOther ? "That code isn't a VIN. Try the barcode on the door jamb." : '' }
}

/** Asking for the installation only starts it. When it does not end well, the scan itself fails. */
async function installScanner(): Promise<void> {
  const { available } = await BarcodeScanner.isGoogleBarcodeScannerModuleAvailable()
  if (available) return
  let end = () => {}
  const ended = new Promise<void>((resolve) => {
    end = resolve
  })
  const listener = await BarcodeScanner.addListener('googleBarcodeScannerModuleInstallProgress', ({ state }) => {
    if ([InstallState.COMPLETED, InstallState.FAILED, InstallState.CANCELED].includes(state)) end()
  })
  await BarcodeScanner.installGoogleBarcodeScannerModule()
  await within(INSTALL_LIMIT_MS, () => ended)
  await listener.remove()
}
