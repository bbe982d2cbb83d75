/** Local programs reach the host's servers with a token that is new at each start, and with nothing else. */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'

export const newLoopbackToken = (): string => randomBytes(24).toString('hex')

/** The token comes as a bearer token or in the server's own header; never in the address, which is logged. */
export function hasLoopbackToken(
  { headers }: Pick<IncomingMessage, 'headers'>,
  token: string,
  headerName: string,
): boolean {
  const { authorization } = headers
  if (authorization?.startsWith('Bearer ') && sameSecret(authorization.slice('Bearer '.length), token))
    return true
  const own = headers[headerName.toLowerCase()]
  return typeof own === 'string' && sameSecret(own, token)
}

/** Takes as long whatever the texts have in common, and whatever their lengths. */
function sameSecret(a: string, b: string): boolean {
  const digest = (text: string) => createHash('sha256').update(text).digest()
  return timingSafeEqual(digest(a), digest(b))
}
