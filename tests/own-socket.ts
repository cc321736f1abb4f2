import WebSocket from 'ws'

/** The client library asks for one, which older versions of Node lack. Browsers have their own. */
globalThis.WebSocket ??= WebSocket as never
