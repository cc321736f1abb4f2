/**
 * Deployment settings. They come from the environment when the site is built; empty ones mean the local back end,
 * which serves everything from the page's own origin.
 */
const env = import.meta.env
const pageOrigin = typeof location === 'undefined' ? '' : location.origin

/** The public key of the local back end. It opens nothing but the public reads, on the developer's own machine. */
const LOCAL_PUBLIC_KEY = env.VITE_LOCAL_PUBLIC_KEY ?? ''

export const BACKEND_URL: string = env.VITE_BACKEND_URL || pageOrigin
export const PUBLIC_KEY: string = env.VITE_PUBLIC_KEY || LOCAL_PUBLIC_KEY
/** Where customers open booking, payment and report pages. */
export const PUBLIC_ORIGIN: string = env.VITE_PUBLIC_ORIGIN || pageOrigin
export const PUSH_KEY: string = env.VITE_PUSH_KEY || ''
export const MAPS_KEY: string = env.VITE_MAPS_KEY || ''
