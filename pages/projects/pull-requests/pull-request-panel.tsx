/*
 * Shows the pull request of a git session, with its title, state and branches above, its
 * description, commits and changed files in tabs, and the sync and discard actions below. One
 * query loads the parts together; `describePullRequest` turns the answer into what header and
 * footer need, and the rest goes down to `Contents`. Both actions share one `useWork`, so they
 * block each other and report to the same failure. After a success, `leave` outdates the cached
 * sessions and closes the panel.
 */
import { ChevronDown, ChevronRight, ExternalLink, GitPullRequest, RefreshCw } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { MarkdownContent } from '@/chat/markup/markdown-content'
import { updatePrArtifactTitle } from '@/chat/place/artifact-panel'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import type { PullRequestCommit, PullRequestFile } from '@/core/endpoints/project-git'
import { projectsApi } from '@/core/endpoints/projects'
import { lookUp } from '@/core/look-up'
import { messageOf } from '@/core/message-of'
import { queryKeys } from '@/core/query/query-keys'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { LoadedList } from '@/ui/loaded-list'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { FailureNote } from '@/ui/states'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { useWork } from '@/ui/use-work'
import { outdateGitSessions } from '@/workspace/lists/cached-lists'
import { GitChangeBadge } from '../git-change-badge'
import { PreviewStatus } from '../previews/preview-states'
import {
  describeCommit,
  describePullRequest,
  loadSessionPullRequest,
  prStateLabel,
  type SessionPullRequest,
} from './pull-request'
import { UnifiedDiffView } from './unified-diff-view'

/**
 * Only these two states have colours of their own; another state, or none yet, gets `OPEN_TINT`.
 */
const STATE_TINTS = {
  merged: { text: 'text-hue-violet', pill: 'bg-hue-violet/12 text-hue-violet' },
  closed: { text: 'text-danger', pill: 'bg-danger/10 text-danger' },
}
const OPEN_TINT = { text: 'text-success', pill: 'bg-success/10 text-success' }

interface PullRequestPanelProps {
  projectId: string
  sessionId: string
  onClose: () => void
}

/** The pull request of an agent's git session. */
export function PullRequestPanel({ projectId, sessionId, onClose }: PullRequestPanelProps) {
  // The session id is part of the key, so two sessions of one project don't share an answer. A
  // failed load is not retried by itself; the refresh button does that.
  const query = useWorkspaceQuery({
    queryKey: (company) => [...queryKeys.projects.detail(company, projectId), 'pull-request', sessionId],
    queryFn: () => loadSessionPullRequest(projectId, sessionId),
    retry: 0,
  })
  const { data, error, isFetching, refetch } = query
  // Stays false during the first load, when the list below shows its own loading text instead of
  // the spinner in the button.
  const isRefreshing = isFetching && data !== undefined
  // The empty object lets the header be drawn before there is an answer, or when none comes.
  const { title, state, head, base, url, isMerged, description } = describePullRequest(data ?? {})
  const number = data?.pullRequest?.number
  const tint = lookUp(STATE_TINTS, state) ?? OPEN_TINT

  // The title as loaded, not the described one, so the artifact's title is left alone until the
  // pull request has one. As a string it also keeps the effect from running again when a refresh
  // brings the same title.
  const knownTitle = data?.pullRequest?.title
  useEffect(() => {
    if (knownTitle) updatePrArtifactTitle(projectId, sessionId, knownTitle)
  }, [projectId, sessionId, knownTitle])

  const [isAsking, setIsAsking] = useState(false)
  // `running` names the action under way: its button is busy while the other one is disabled.
  const { running, failure, setFailure, run } = useWork<'sync' | 'discard'>()
  // Runs only after an action went through. The cached sessions are out of date from then on, so
  // they are marked before the panel closes.
  const leave = () => {
    outdateGitSessions(projectId)
    onClose()
  }
  // A conflict comes back as an ordinary answer. It is thrown as an error, so that `run` reports
  // it and `leave` is not reached.
  const sync = () =>
    run(
      'sync',
      async () => {
        const merge = projectsApi.mergeSessionLocal(projectId, sessionId, { sync_from_remote_after: true })
        const { status, conflicts, error: reason } = await merge
        // Listed conflicts count whatever the status says: `merged` with an empty list leaves the
        // panel, `merged` with one entry is a failure.
        const hasConflicts = Array.isArray(conflicts) && conflicts.length > 0
        // A reason that is not text becomes an empty message, and the general text given to `run`
        // is shown in its place.
        if (status === 'conflict' || hasConflicts) throw new Error(typeof reason === 'string' ? reason : '')
        leave()
      },
      'Sync after merge failed',
    )
  // `leave` hangs on the request, so a refused discard keeps the panel open with the failure in
  // it.
  const discard = () =>
    run(
      'discard',
      () => projectsApi.discardSession(projectId, sessionId).then(leave),
      'Failed to discard session',
    )
  // A failed action goes before a failed load. A load error is shown here only while older data is
  // still on screen; without data, LoadedList gets the query and its failure text, and the message
  // would stand there twice.
  const shownError = failure ?? (data && error && messageOf(error, 'Failed to load pull request'))

  // Header and footer lie outside LoadedList, so a session can be discarded even when its pull
  // request can't be loaded. LoadedList works on lists, so the single answer is handed over as a
  // list of one, or an empty one before it arrives.
  return (
    <section aria-label="Pull request viewer" className="flex min-h-0 flex-1 flex-col">
      <header className="flex items-start gap-3 border-b px-4 py-3">
        <GitPullRequest className={cn('mt-1 shrink-0', tint.text)} />
        <div className="min-w-0 flex-1">
          <h2 className="font-semibold wrap-anywhere">
            {title} {number && <span className="font-normal text-muted-foreground">#{number}</span>}
          </h2>
          <p className="mt-1 flex flex-wrap items-center gap-2 text-sm text-muted-foreground">
            <span className={cn('rounded-full px-2 text-xs/5 font-medium', tint.pill)}>
              {prStateLabel(state)}
            </span>
            <span className="min-w-0 font-mono text-xs wrap-anywhere">
              {head} → {base}
            </span>
          </p>
        </div>
        <IconButton
          label="Refresh"
          disabled={isFetching}
          onClick={() => {
            // An old action failure would otherwise stay, and hide a load error from this refresh,
            // because it comes first in `shownError`.
            setFailure(undefined)
            void refetch()
          }}
        >
          {isRefreshing ? <Spinner /> : <RefreshCw />}
        </IconButton>
        <IconButton
          label="Open on GitHub"
          disabled={isRefreshing || !url}
          onClick={() => url && void openInSystemBrowser(url)}
        >
          <ExternalLink />
        </IconButton>
      </header>
      {shownError && <FailureNote className="mx-3 mt-3">{shownError}</FailureNote>}
      <LoadedList
        query={query}
        name="the pull request"
        failure="Failed to load pull request"
        items={data ? [data] : []}
        loading={<PreviewStatus loading="Loading pull request…" />}
        className="flex-1 border-0"
      >
        <Contents description={description} {...data} />
      </LoadedList>
      <footer className="flex flex-wrap justify-end gap-2 border-t px-4 py-2">
        {isMerged && (
          <Button busy={running === 'sync'} disabled={running === 'discard'} onClick={() => void sync()}>
            Sync after merge
          </Button>
        )}
        <Button
          busy={running === 'discard'}
          disabled={running === 'sync'}
          onClick={() => setIsAsking(true)}
          className="text-danger"
        >
          Discard session
        </Button>
      </footer>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title="Discard session"
        description="Discard this session branch? The pull request on GitHub will remain open."
        confirmLabel="Discard"
        danger
        onConfirm={() => void discard()}
      />
    </section>
  )
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-2">
    <h3 className="text-sm font-medium text-muted-foreground">{title}</h3>
    {children}
  </section>
)

/**
 * Partial, because the panel spreads its data even while that is undefined; the lists then default
 * to empty ones.
 */
interface ContentsProps extends Partial<SessionPullRequest> {
  description: string
}

/**
 * `commitsError` is part of the loaded data, not an error of the query, so description and files
 * still show when only the commits failed. The heading then leaves out the count, which would say
 * nothing true.
 */
function Contents({ description, files = [], commits = [], commitsError }: ContentsProps) {
  const [tab, setTab] = useState<'description' | 'files'>('description')
  return (
    <Tabs value={tab} onValueChange={setTab} className="flex-1">
      <TabList label="Pull request" className="border-b px-3 py-1.5">
        <Tab value="description">Description</Tab>
        <Tab value="files">File changes{files.length > 0 && ` (${files.length})`}</Tab>
      </TabList>
      <TabPanel value="description" className="overflow-y-auto p-4">
        <div className="flex flex-col gap-5">
          <Section title="Description">
            {description ? (
              <MarkdownContent artifactsEnabled={false}>{description}</MarkdownContent>
            ) : (
              <p className="text-muted-foreground">No description</p>
            )}
          </Section>
          <Section title={commits.length > 0 && !commitsError ? `Commits (${commits.length})` : 'Commits'}>
            {commitsError ? (
              <FailureNote>Couldn’t load commits: {commitsError}</FailureNote>
            ) : commits.length === 0 ? (
              <p className="text-muted-foreground">No commits yet.</p>
            ) : (
              <CommitList commits={commits} />
            )}
          </Section>
        </div>
      </TabPanel>
      <TabPanel value="files" className="overflow-y-auto p-3">
        {files.length === 0 ? (
          <p className="p-4 text-center text-muted-foreground">No file list available yet.</p>
        ) : (
          <ChangedFiles key={files.map(({ filename }) => filename).join('\n')} files={files} />
        )}
      </TabPanel>
    </Tabs>
  )
}

/**
 * Turns the given order around, so the last commit of the list stands on top in bold. `toReversed`
 * copies; `reverse` would change the loaded data itself and flip the order at each render.
 */
const CommitList = ({ commits }: { commits: readonly PullRequestCommit[] }) => (
  <ol className="flex flex-col">
    {commits.toReversed().map((commit, index) => {
      const { author, initials, time, subject, shortSha } = describeCommit(commit)
      // As a constant it is still known to be set inside the click handler, where TypeScript would
      // no longer narrow `commit.url`.
      const { url } = commit
      // The same content goes into a button or a plain box, depending on whether the commit has an
      // address to open.
      const entry = (
        <>
          <span
            aria-hidden
            className="z-1 grid size-6 shrink-0 place-items-center rounded-full bg-selected text-2xs font-medium"
          >
            {initials}
          </span>
          <span className="min-w-0 flex-1">
            <span
              title={commit.message ?? undefined}
              className={cn('block truncate', index === 0 && 'font-semibold')}
            >
              {subject}
            </span>
            <span className="block truncate text-sm text-muted-foreground">
              {[author, time].filter(Boolean).join(' · ')}
            </span>
          </span>
          <code title={commit.sha ?? undefined} className="text-xs text-muted-foreground">
            {shortSha}
          </code>
        </>
      )
      const rowClass = 'flex w-full items-start gap-3 rounded-md px-2 py-1.5 text-left'
      // The place serves as key only for a commit without a sha. The `before:` classes draw the
      // line from one circle down to the next, so the last row has none.
      return (
        <li
          key={commit.sha ?? index}
          className="relative not-last:before:absolute not-last:before:top-6 not-last:before:-bottom-2 not-last:before:left-5 not-last:before:w-px not-last:before:bg-border-strong"
        >
          {url ? (
            <button
              type="button"
              onClick={() => void openInSystemBrowser(url)}
              className={`${rowClass} hover:bg-hover`}
            >
              {entry}
            </button>
          ) : (
            <div className={rowClass}>{entry}</div>
          )}
        </li>
      )
    })}
  </ol>
)

/**
 * Of six files, the sixth starts folded. A folded file draws no diff, which keeps a large pull
 * request light.
 */
const EXPANDED_AT_START = 5

/**
 * The caller's key joins the file names, so a refresh with other files mounts the list anew and
 * unfolds its first ones again, while one with the same names keeps what the user folded.
 */
const ChangedFiles = ({ files }: { files: readonly PullRequestFile[] }) => (
  <ul className="flex flex-col gap-2">
    {files.map((file, place) => (
      <ChangedFile key={file.filename} file={file} expandedAtStart={place < EXPANDED_AT_START} />
    ))}
  </ul>
)

interface ChangedFileProps {
  file: PullRequestFile
  expandedAtStart: boolean
}

function ChangedFile({ file: { filename, status, patch, ...counts }, expandedAtStart }: ChangedFileProps) {
  // The prop sets only the first state; from then on the row folds by clicks alone, even if its
  // place in the list changes.
  const [isExpanded, setIsExpanded] = useState(expandedAtStart)
  // Missing counts are read as 0. With 3 additions and no deletions given, the row shows +3 and
  // −0; with both at 0 it shows no numbers.
  const [additions, deletions] = [counts.additions ?? 0, counts.deletions ?? 0]
  // The diff is mounted only while unfolded. A missing patch is passed on as it is, since
  // UnifiedDiffView has a note for that case.
  return (
    <li className="overflow-clip rounded-lg border">
      <button
        type="button"
        aria-expanded={isExpanded}
        onClick={() => setIsExpanded(!isExpanded)}
        className="flex w-full items-center gap-2 px-2.5 py-2 text-left text-sm hover:bg-hover focus-visible:-outline-offset-2"
      >
        {isExpanded ? <ChevronDown /> : <ChevronRight />}
        <GitChangeBadge status={status} title={status || 'modified'} />
        <span title={filename} className="min-w-0 flex-1 truncate font-mono text-xs">
          {filename}
        </span>
        {(additions > 0 || deletions > 0) && (
          <span className="flex gap-1.5 text-xs tabular-nums">
            <span className="text-success">+{additions}</span>
            <span className="text-danger">−{deletions}</span>
          </span>
        )}
      </button>
      {isExpanded && (
        <div className="border-t">
          <UnifiedDiffView patch={patch} style={{ maxHeight: 'min(28rem, 50vh)' }} />
        </div>
      )}
    </li>
  )
}
