let region: HTMLElement | undefined

/** Has screen readers say what changed on screen by itself. */
export function announce(text: string): void {
  if (!region?.isConnected) {
    region = document.createElement('output')
    region.setAttribute('aria-live', 'polite')
    region.className = 'sr-only'
    document.body.append(region)
  }
  region.replaceChildren(text)
}
