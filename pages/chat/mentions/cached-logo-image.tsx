import { useAsyncValue } from '@/core/use-async-value'
import { cachedLogo, loadIntegrationLogo } from './logo-cache'

interface CachedLogoImageProps {
  src: string
  alt?: string
  className?: string
}

export function CachedLogoImage({ src, alt = '', className }: CachedLogoImageProps) {
  const { value } = useAsyncValue(src, loadIntegrationLogo)
  const shown = cachedLogo(src) ?? value
  return shown ? (
    <img src={shown} alt={alt} draggable={false} className={className} />
  ) : (
    <span aria-hidden className={`invisible inline-block ${className ?? ''}`} />
  )
}
