/*
 * Starts an HTTP or HTTPS server on a free loopback port and records the path and full body of
 * each request, so that tests can see what was really sent. With `secure` set it makes a
 * certificate and has Node's global HTTPS agent accept it until `close` is called.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createSecureServer, globalAgent } from 'node:https'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { generate } from 'selfsigned'

export interface ReceivedReport {
  url: string
  body: string
}

/** Collects what is sent to it on loopback; `answer` may leave a request hanging. */
export async function createReportReceiver({
  secure = false,
  answer = (response) => response.end('{}'),
}: {
  secure?: boolean
  answer?: (response: ServerResponse, attempt: number) => void
} = {}) {
  const received: ReceivedReport[] = []
  async function receive(request: IncomingMessage, response: ServerResponse) {
    received.push({ url: request.url ?? '', body: await text(request) })
    answer(response, received.length)
  }
  const ownAuthorities = globalAgent.options.ca
  let server = createServer(receive)
  if (secure) {
    // Clients check an IP address against this list, not against the common name.
    const extensions = [{ name: 'subjectAltName' as const, altNames: [{ type: 7 as const, ip: '127.0.0.1' }] }]
    const { private: key, cert } = await generate([{ name: 'commonName', value: 'localhost' }], {
      keyType: 'ec',
      extensions,
    })
    server = createSecureServer({ key, cert }, receive)
    // This holds for the whole process, so `close` has to run, and overlapping secure receivers
    // have to close in reverse order.
    globalAgent.options.ca = cert
  }
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  return {
    port,
    address: `${secure ? 'https' : 'http'}://127.0.0.1:${port}`,
    received,
    close() {
      globalAgent.options.ca = ownAuthorities
      server.close()
      // Ends requests that `answer` left hanging, which would otherwise keep the server open.
      server.closeAllConnections()
    },
  }
}
