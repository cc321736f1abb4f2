import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

interface Way {
  address: string
  /** How many bytes the database got. */
  passed(): number
  close(): void
}

/**
 * For tests: the same database as if it stood far away. Each direction takes `delayMs`. Once the database got `until`
 * bytes the network is dead: nothing arrives on either side, and nobody is told.
 */
export async function fromFarAway(address: string, delayMs: number, until = Number.POSITIVE_INFINITY): Promise<Way> {
  const url = new URL(address)
  const port = Number(url.port)
  const sockets = new Set<Socket>()
  let passed = 0
  const pass = (from: Socket, to: Socket, piecesOf: (data: Buffer) => Buffer) => {
    sockets.add(from)
    from.on('data', (data) => void wait(delayMs).then(() => to.write(piecesOf(data))))
    from.on('end', () => void wait(delayMs).then(() => passed < until && to.end()))
    from.on('error', () => to.destroy())
  }
  const server = createServer((near) => {
    const database = connect(port, url.hostname)
    pass(near, database, (data) => {
      const rest = data.subarray(0, until - passed)
      passed += rest.length
      return rest
    })
    pass(database, near, (data) => (passed < until ? data : data.subarray(0, 0)))
  })
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  url.port = String((server.address() as AddressInfo).port)
  return {
    address: url.href,
    passed: () => passed,
    close() {
      for (const socket of sockets) socket.destroy()
      server.close()
    },
  }
}
