/*
 * Shows the browser's tabs and its downloads bar from fixed records, with handlers that do
 * nothing, so a click can't alter the samples.
 */
import type { BrowserDownloadState, BrowserTabState } from '@host/bridge'
import { BrowserDownloadsBar } from '@/browser/browser-downloads-bar'
import { BrowserTabItem } from '@/browser/browser-tab-item'
import { Chapter, Specimen } from './specimen'

/**
 * Base for the three tabs; a later `id` or `title` replaces the one spread in.
 */
const tab = { id: '1', url: 'https://example.com/', title: 'Paper, bound by hand', favicon: null }
/**
 * Just the first tab sets isActive; on the others it is undefined, which the cast lets pass.
 */
const tabs = [
  { ...tab, isActive: true },
  { ...tab, id: '2', isAudible: true },
  { ...tab, id: '3', title: '' },
] as BrowserTabState[]

/**
 * Each state gives one download and is also its id. The completed one has all its bytes, the
 * others 640,000 of 1,000,000, or 64 percent.
 */
const states = ['progressing', 'completed', 'cancelled', 'interrupted'] as const
const downloads = states.map((state, at) => ({
  id: state,
  fileName: `catalogue-${at + 1}.pdf`,
  receivedBytes: 640_000,
  totalBytes: state === 'completed' ? 640_000 : 1_000_000,
  state,
})) as BrowserDownloadState[]

const nothing = () => {}

export function BrowserPieces() {
  return (
    <Chapter title="Browser">
      <Specimen name="BrowserTabItem">
        <div role="tablist" aria-label="Browser tabs" className="flex">
          {tabs.map((one) => (
            <BrowserTabItem
              key={one.id}
              tab={one}
              isActive={one.isActive}
              onActivate={nothing}
              onClose={nothing}
            />
          ))}
        </div>
      </Specimen>
      <Specimen name="BrowserDownloadsBar">
        <div className="w-100">
          <BrowserDownloadsBar
            downloads={downloads}
            onCancel={nothing}
            onOpen={nothing}
            onShowInFolder={nothing}
            onClearCompleted={nothing}
          />
        </div>
      </Specimen>
    </Chapter>
  )
}
