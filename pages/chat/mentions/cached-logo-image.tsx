import { useEffect, useState } from 'react'
import { cachedLogo, loadIntegrationLogo } from './logo-cache'

interface CachedLogoImageProps {
  src: string
  alt?: string
  className?: string
}

export function CachedLogoImage({ src, alt = '', className }: CachedLogoImageProps) {
  const [loaded, setLoaded] = useState({ src: '', shown: '' })
  useEffect(() => {
    if (!src || cachedLogo(src)) return undefined
    let isCurrent = true
    void loadIntegrationLogo(src).then((shown) => {
      if (isCurrent) setLoaded({ src, shown })
    })
    return () => {
      isCurrent = false
    }
  }, [src])

  const shown = src && (cachedLogo(src) ?? (loaded.src === src ? loaded.shown : ''))
  return shown ? (
    <img src={shown} alt={alt} draggable={false} className={className} />
  ) : (
    <span aria-hidden className={`invisible inline-block ${className ?? ''}`} />
  )
}
