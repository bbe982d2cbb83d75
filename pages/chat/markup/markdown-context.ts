import { createContext, type ReactNode } from 'react'

/**
 * Draws a link, or a picture that is a project file, from its address and its text; null or nothing leaves it to the
 * renderer.
 */
export type LinkRenderer = (href: string, children: ReactNode) => ReactNode

/** What every element below one markdown text knows of it. */
export interface MarkdownContextValue {
  /** The text is still growing. */
  streaming: boolean
  linkRenderer?: LinkRenderer | undefined
  artifactsEnabled: boolean
  /** Each of its artifacts opens by itself, once. */
  autoOpenArtifacts: boolean
  messageTimestamp?: number | undefined
}

export const MarkdownContext = createContext<MarkdownContextValue>({
  streaming: false,
  artifactsEnabled: true,
  autoOpenArtifacts: false,
})
