/** The pages of the web that an agent read or found for its answer. */
import { useState } from 'react'
import { deployment } from '@/core/config'
import { parseJsonRecord, textValue } from '@/core/json-record'
import { Popover } from '@/ui/popover'
import { normalizeToolName } from '../engine/steps/tool-names'
import type { AgentTraceStep } from '../engine/message/chat-message'

interface WebSource {
  /** Without its fragment. */
  url: string
  /**
   * The host stands here when the page has no title.
   */
  title: string
  host: string
}

/**
 * Gives a list of one or none, so that callers can flatMap over their steps and unusable addresses
 * simply drop out.
 */
function webSource(address: string | undefined, title: string | undefined): WebSource[] {
  const text = address?.trim() ?? ''
  // `new URL` throws on text that it can't parse, so this check comes first. A missing address has
  // become '' and ends here too.
  if (!URL.canParse(text)) return []
  const url = new URL(text)
  // The address ends up in a link, and `javascript:alert(1)` parses as a URL too, so the protocol
  // has to be checked on its own.
  if (!/^https?:$/.test(url.protocol)) return []
  // Links to different parts of a page become equal, which the comparison by url in
  // extractWebSources needs: `/x#part` and `/x` both give `/x`.
  url.hash = ''
  const host = url.hostname.replace(/^www\./, '')
  return [{ url: url.href, title: title?.trim() || host, host }]
}

/**
 * The `URL:` line of the result goes before the `url` argument of the call, which is read only
 * when there is no such line. After `Title:` only spaces and tabs are skipped, so an empty title
 * doesn't take the next line for its text.
 */
const fetchedSource = ({ content = '', arguments: input }: AgentTraceStep): WebSource[] =>
  webSource(
    /^URL:\s*(\S+)/m.exec(content)?.[1] ?? textValue(parseJsonRecord(input)?.url),
    /^Title:[ \t]*(.*)/m.exec(content)?.[1],
  )

/**
 * An entry is a numbered line with the address on the very next line. `3. No page` without an
 * address below it gives nothing.
 */
const foundSources = ({ content = '' }: AgentTraceStep): WebSource[] =>
  [...content.matchAll(/^[ \t]*\d+\.[ \t]+(\S.*)\r?\n[ \t]*(https?:\/\/\S+)/gm)].flatMap(([, title, url]) =>
    webSource(url, title),
  )

/** The pages that were read, then those that were only found; each once. */
export function extractWebSources(trace: readonly AgentTraceStep[] = []): WebSource[] {
  // Names are compared in their normalized form, so `WebSearch` counts as `websearch`. Only failed
  // steps are left out; one in any other state counts with what it has.
  const stepsOf = (tool: string) =>
    trace.filter(
      ({ type, status, name }) =>
        type === 'tool_call' && status !== 'failed' && normalizeToolName(name) === tool,
    )
  // The order decides which duplicate survives the filter below: a page that was read and found
  // keeps its title from reading.
  const sources = [
    ...stepsOf('webfetch').flatMap(fetchedSource),
    ...stepsOf('websearch').flatMap(foundSources),
  ]
  // Keeps the first source of each url, which also lets the chip use the url as a React key.
  return sources.filter(({ url }, place) => sources.findIndex((source) => source.url === url) === place)
}

function SourceFavicon({ host }: { host: string }) {
  // A failure lasts as long as the component is mounted. The lists key their entries by host or
  // url, so it doesn't pass to another host.
  const [hasFailed, setHasFailed] = useState(false)
  const address = deployment.siteIconUrl.replace('{host}', encodeURIComponent(host))
  if (hasFailed || !address) {
    return (
      <span
        aria-hidden
        className="grid size-4 shrink-0 place-items-center rounded-full bg-selected text-[0.5625rem] font-semibold ring-2 ring-surface-main"
      >
        {host.charAt(0).toUpperCase()}
      </span>
    )
  }
  return (
    <img
      src={address}
      alt=""
      loading="lazy"
      referrerPolicy="no-referrer"
      onError={() => setHasFailed(true)}
      className="size-4 shrink-0 rounded-full bg-surface-main ring-2 ring-surface-main"
    />
  )
}

const WebSourceItem = ({ source: { url, title, host } }: { source: WebSource }) => (
  <a
    href={url}
    title={url}
    target="_blank"
    rel="noopener noreferrer"
    className="flex items-center gap-2.5 rounded-md px-2 py-1.5 hover:bg-hover"
  >
    <SourceFavicon host={host} />
    <span className="min-w-0">
      <span className="block truncate font-medium">{title}</span>
      <span className="block truncate text-xs text-muted-foreground">{host}</span>
    </span>
  </a>
)

const MOST_ICONS = 4

export function WebSourcesChip({ sources }: { sources: readonly WebSource[] }) {
  if (sources.length === 0) return null
  // Hosts are made unique before the cut, so several pages of one host take up one icon. The
  // number beside the icons still counts pages.
  const hosts = [...new Set(sources.map(({ host }) => host))].slice(0, MOST_ICONS)
  return (
    <Popover
      label="Sources"
      className="max-h-80 w-80 p-1"
      trigger={
        <button
          type="button"
          data-testid="web-sources"
          className="flex h-7 w-fit items-center gap-2 rounded-full border border-border px-2.5 text-sm text-muted-foreground hover:border-border-strong hover:text-foreground"
        >
          <span className="flex -space-x-1">
            {hosts.map((host) => (
              <SourceFavicon key={host} host={host} />
            ))}
          </span>
          {sources.length} {sources.length === 1 ? 'source' : 'sources'}
        </button>
      }
    >
      <ol>
        {sources.map((source) => (
          <li key={source.url}>
            <WebSourceItem source={source} />
          </li>
        ))}
      </ol>
    </Popover>
  )
}
