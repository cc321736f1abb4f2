import { WebSocket } from 'ws'

/** The client library asks for the browser's socket, also where nobody listens. Node 20 has none. */
globalThis.WebSocket ??= WebSocket as never
