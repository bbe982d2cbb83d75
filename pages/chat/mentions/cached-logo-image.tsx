/*
 * Shows an integration's logo from the cache or once it has loaded; until then an invisible span
 * with the same classes keeps its place.
 */
import { useAsyncValue } from '@/core/use-async-value'
import { cachedLogo, loadIntegrationLogo } from './logo-cache'

export function CachedLogoImage({ src, className }: { src: string; className: string }) {
  const { value } = useAsyncValue(src, loadIntegrationLogo)
  const shown = cachedLogo(src) ?? value
  return shown ? (
    <img src={shown} alt="" draggable={false} className={className} />
  ) : (
    <span aria-hidden className={`invisible inline-block ${className}`} />
  )
}
