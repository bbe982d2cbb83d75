/** Updates are code that will run, so they come over HTTPS, or from this very machine. */
export function requireSecureSource(url: string | URL): void {
  const { protocol, hostname, host } = new URL(url)
  const isLoopback = ['localhost', '127.0.0.1', '[::1]'].includes(hostname)
  if (protocol === 'https:' || (protocol === 'http:' && isLoopback)) return
  throw new Error(`Updates are only taken over HTTPS, and ${host} offers them without it.`)
}
