import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import type { createBackend } from './server.ts'

export type Pages = (req: IncomingMessage, res: ServerResponse) => unknown

/** Lets the back end answer what is its own and the pages everything else. */
export function serve(server: Server, backend: ReturnType<typeof createBackend>, pages: Pages | Promise<Pages>): void {
  server.on('request', async (req, res) => {
    try {
      if (!(await backend.handle(req, res))) await (await pages)(req, res)
    } catch (error) {
      console.error(error)
      res.destroy()
    }
  })
  server.on('upgrade', (req, socket, head) => {
    // The development server reloads pages over a socket of its own.
    const isReload = req.headers['sec-websocket-protocol']?.startsWith('vite-')
    if (!backend.upgrade(req, socket, head) && !isReload) socket.destroy()
  })
}
