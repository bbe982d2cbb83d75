/**
 * Chromium refuses schemes that it doesn't know. So the pages of `orvel://localhost` live at
 * `http://orvel.localhost`, which counts as secure and never reaches a network. Their addresses are
 * translated wherever they enter or leave this layer.
 */
export class Addresses {
  readonly schemes = new Set<string>()

  toEngine(url: string): string {
    return url.replace(/^([a-z][a-z0-9-]*):\/\/localhost(?=[/?#]|$)/, (origin, scheme) =>
      this.schemes.has(scheme) ? `http://${scheme}.localhost` : origin,
    )
  }

  toPublic(url: string): string {
    return url.replace(/^http:\/\/([a-z][a-z0-9-]*)\.localhost(?=[/?#]|$)/, (origin, scheme) =>
      this.schemes.has(scheme) ? `${scheme}://localhost` : origin,
    )
  }
}
