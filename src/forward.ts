/*
 * Sends the browser on to the forwarded address, leaving no history entry.
 */
import { forwardAddress } from './shared/platform/forward-address.ts'

location.replace(forwardAddress(location))
