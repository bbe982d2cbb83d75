/** What a page tells browsers and search engines about itself: the document's title and its head. */
import { useLayoutEffect } from 'react'
import { createPortal } from 'react-dom'
import { useLocation } from 'react-router'
import { deployment } from './config'

/** The public origin of the web application; canonical and image addresses are made absolute with it. */
const WEB_APP_ORIGIN = deployment.webOrigin

export const withTitleSuffix = (page: string): string => `${page} · Orvel`

export const joinOriginPath = (origin: string, path: string): string =>
  origin.replace(/\/$/, '') + (path.startsWith('/') ? path : `/${path}`)

/** Titles nest: a page that goes gives back the title of the page before it. */
export const useDocumentTitle = (title: string): void =>
  useLayoutEffect(() => {
    const previous = document.title
    document.title = title
    return () => {
      document.title = previous
    }
  }, [title])

export interface PageMetaProps {
  title: string
  description?: string
  /** The current path when not given; an empty one means that the page has no canonical address. */
  canonicalPath?: string
  noindex?: boolean
  /** An absolute web address, or a path of the web application. */
  ogImage?: string
  jsonLd?: object | object[]
}

export function PageMeta({ title, description, canonicalPath, noindex, ogImage, jsonLd }: PageMetaProps) {
  const { pathname } = useLocation()
  useDocumentTitle(title)

  const path = canonicalPath ?? pathname
  const canonical = path && joinOriginPath(WEB_APP_ORIGIN, path)
  const image = ogImage && (/^https?:\/\//i.test(ogImage) ? ogImage : joinOriginPath(WEB_APP_ORIGIN, ogImage))
  const structuredData = jsonLd ? [jsonLd].flat() : []

  return createPortal(
    <>
      {description && <meta name="description" content={description} />}
      <meta name="robots" content={noindex ? 'noindex,nofollow' : 'index,follow'} />
      {canonical && <link rel="canonical" href={canonical} />}
      <meta property="og:type" content="website" />
      <meta property="og:title" content={title} />
      {description && <meta property="og:description" content={description} />}
      {canonical && <meta property="og:url" content={canonical} />}
      {image && <meta property="og:image" content={image} />}
      <meta name="twitter:card" content="summary_large_image" />
      <meta name="twitter:title" content={title} />
      {description && <meta name="twitter:description" content={description} />}
      {image && <meta name="twitter:image" content={image} />}
      {structuredData.map((item) => {
        const json = JSON.stringify(item)
        return (
          <script key={json} type="application/ld+json">
            {json}
          </script>
        )
      })}
    </>,
    document.head,
  )
}
