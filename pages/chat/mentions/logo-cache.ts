/** Logos of connected services, each fetched once for the life of the page. */
import { isLocalObjectUrl } from '../media/upload-cache'

const logos = new Map<string, string>()
const fetches = new Map<string, Promise<string>>()

/** What is at hand for a logo, without fetching anything. */
export const cachedLogo = (url: string): string | undefined => (isLocalObjectUrl(url) ? url : logos.get(url))

async function fetchLogo(url: string): Promise<string> {
  try {
    const answer = await fetch(url)
    if (answer.ok) return URL.createObjectURL(await answer.blob())
  } catch {
    // The image element may still reach it by itself.
  }
  return url
}

/** The address to show. One that can't be fetched is shown as it is, and not asked for again. */
export function loadIntegrationLogo(url: string): Promise<string> {
  const known = url && cachedLogo(url)
  if (known !== undefined) return Promise.resolve(known)
  const loading =
    fetches.get(url) ??
    fetchLogo(url).then((shown) => {
      logos.set(url, shown)
      fetches.delete(url)
      return shown
    })
  fetches.set(url, loading)
  return loading
}

/** For an image outside of the component tree. */
export async function setImageFromLogoCache(image: HTMLImageElement, url: string): Promise<void> {
  const shown = cachedLogo(url) ?? (await loadIntegrationLogo(url))
  if (image.src === shown || (!isLocalObjectUrl(shown) && !image.isConnected)) return
  image.src = shown
}
