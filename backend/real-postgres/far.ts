import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

/** For tests: the same database as if it stood far away. Each direction takes `delayMs`. */
export async function fromFarAway(address: string, delayMs: number): Promise<{ address: string; close(): void }> {
  const url = new URL(address)
  const port = Number(url.port)
  const sockets = new Set<Socket>()
  const pass = (from: Socket, to: Socket) => {
    sockets.add(from)
    from.on('data', (piece) => void wait(delayMs).then(() => to.write(piece)))
    from.on('end', () => void wait(delayMs).then(() => to.end()))
    from.on('error', () => to.destroy())
  }
  const server = createServer((near) => {
    const database = connect(port, url.hostname)
    pass(near, database)
    pass(database, near)
  })
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  url.port = String((server.address() as AddressInfo).port)
  return {
    address: url.href,
    close() {
      for (const socket of sockets) socket.destroy()
      server.close()
    },
  }
}
