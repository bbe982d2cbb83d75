/** What a look at a project's repository found, as rows: pull requests, commits, checks and the like. */
import { isRecord, type JsonRecord, numericValue, parseJsonRecord, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { actionOf } from '../engine/steps/step-text'
import { gitProjectStepLabel } from '../engine/steps/tool-labels'

/**
 * Rows are told apart by kind. Optional fields stay undefined when the result lacks them, while
 * the required ones decide whether an entry becomes a row at all.
 */
type GitProjectRow =
  | { kind: 'project'; name: string; repo?: string }
  | { kind: 'branch'; name: string }
  | { kind: 'pr'; number: number; title: string; state?: string; draft: boolean; url?: string }
  | { kind: 'file'; path: string; additions?: number; deletions?: number; status?: string }
  | { kind: 'commit'; sha: string; message: string }
  | { kind: 'check'; name: string; status?: string; conclusion?: string }
  | { kind: 'review'; author?: string; state?: string }
  | { kind: 'comment'; author?: string; body: string }
  | { kind: 'kv'; label: string; value: string }

/**
 * Rows beyond this number are not returned, only counted: 15 branches give 12 rows and a moreCount
 * of 3.
 */
const MOST_ROWS = 12

const record = (value: unknown): JsonRecord | undefined => (isRecord(value) ? value : undefined)
const list = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])
/**
 * Entries that are not records are dropped one by one, so a single malformed entry doesn't cost
 * the rest of the list. A missing list gives no rows.
 */
const records = (value: unknown): JsonRecord[] => list(value).filter(isRecord)

/**
 * Only the text before the first line break counts. A value whose first line is blank gives
 * undefined, even if later lines have text, and callers then fall back or drop the entry.
 */
const firstLine = (value: unknown): string | undefined =>
  typeof value === 'string' ? value.split(/\r?\n/, 1)[0]!.trim() || undefined : undefined

/**
 * Gives an array of one or none, so that callers can spread it and a missing value leaves no empty
 * row.
 */
const pair = (label: string, value: string | undefined): GitProjectRow[] =>
  value === undefined ? [] : [{ kind: 'kv', label, value }]

const loginOf = (entry: JsonRecord): string | undefined => textValue(record(entry.user)?.login)

const projectRows = (result: JsonRecord): GitProjectRow[] =>
  records(result.projects).flatMap((entry) => {
    const repo = textValue(entry.repo_full_name)
    // The project's own name wins, then the repository's, then the plain name field. An entry with
    // none of them has nothing to show and is left out.
    const name = textValue(entry.project_name) ?? repo ?? textValue(entry.name)
    return name === undefined ? [] : [{ kind: 'project', name, repo }]
  })

const repositoryRows = (result: JsonRecord): GitProjectRow[] => {
  // The repository's fields may sit under repo or directly in the result; both shapes are read by
  // the same code below.
  const repo = record(result.repo) ?? result
  // Anything but true reads as public here, which is why the row below is added only when private
  // is really a boolean. Otherwise a missing field would be shown as public.
  const visibility = repo.private === true ? 'private' : 'public'
  return [
    ...pair('Repo', textValue(repo.full_name) ?? textValue(repo.repo_full_name)),
    ...pair(
      'Default branch',
      textValue(repo.default_branch) ?? textValue(record(result.binding)?.default_branch),
    ),
    ...pair('Visibility', typeof repo.private === 'boolean' ? visibility : undefined),
    ...pair('Description', textValue(repo.description)),
  ]
}

const branchRows = (result: JsonRecord): GitProjectRow[] =>
  list(result.branches).flatMap((entry) => {
    // A branch may come as a bare string or as a record with a name.
    const name = textValue(entry) ?? textValue(record(entry)?.name)
    return name === undefined ? [] : [{ kind: 'branch', name }]
  })

const pullRequestRows = (result: JsonRecord): GitProjectRow[] => {
  // The same reader serves a list and a single request. If neither is present, the array holds one
  // undefined, which records() filters out.
  const entries = Array.isArray(result.pull_requests) ? result.pull_requests : [result.pull_request]
  return records(entries).flatMap((entry) => {
    // A row needs both number and title. The number may arrive as text: '7' becomes 7.
    const [number, title] = [numericValue(entry.number), textValue(entry.title)]
    if (number === undefined || title === undefined) return []
    const [state, url] = [textValue(entry.state), textValue(entry.html_url) ?? textValue(entry.url)]
    // flatMap takes a bare object as well as an array. Only a literal true makes a draft, so the
    // text 'yes' does not.
    return { kind: 'pr', number, title, draft: entry.draft === true, state, url }
  })
}

/**
 * The branch name is preferred, and the commit hash stands in when there is none.
 */
const refOf = (end: unknown): string | undefined => textValue(record(end)?.ref) ?? textValue(record(end)?.sha)

const pullRequestDetails = (result: JsonRecord): GitProjectRow[] => {
  const rows = pullRequestRows(result)
  const request = record(result.pull_request)
  // With no usable row for the request itself, its branches and author are withheld too, as they
  // would have nothing to belong to.
  if (rows.length === 0 || !request) return rows
  // Base comes before head, so the arrow points at the branch that receives the changes: 'main ←
  // abc'. If one end is unknown, the other stands alone without an arrow.
  const branches = [refOf(request.base), refOf(request.head)].filter((ref) => ref !== undefined)
  return [
    ...rows,
    ...pair('Branches', branches.join(' ← ') || undefined),
    ...pair('Author', loginOf(request)),
  ]
}

const fileRows = (result: JsonRecord): GitProjectRow[] =>
  records(result.files).flatMap((entry) => {
    // The path is looked for under three keys in turn; an entry with none of them is skipped.
    const path = textValue(entry.filename) ?? textValue(entry.path) ?? textValue(entry.name)
    if (path === undefined) return []
    return {
      kind: 'file',
      path,
      additions: numericValue(entry.additions),
      deletions: numericValue(entry.deletions),
      status: textValue(entry.status),
    }
  })

const commitRows = (result: JsonRecord): GitProjectRow[] =>
  records(result.commits).flatMap((entry) => {
    // The hash is read in either spelling and cut to seven characters: '0123456789' becomes
    // '0123456'. A commit without one gives no row.
    const sha = (textValue(entry.sha) ?? textValue(entry.SHA))?.slice(0, 7)
    if (sha === undefined) return []
    // The message may be on the entry or nested under commit. If neither has a usable first line,
    // the short hash fills the required field.
    const message = firstLine(entry.message) ?? firstLine(record(entry.commit)?.message) ?? sha
    return [{ kind: 'commit', sha, message }]
  })

const checkRows = (result: JsonRecord): GitProjectRow[] =>
  records(result.check_runs).flatMap((entry) => {
    const name = textValue(entry.name)
    if (name === undefined) return []
    return { kind: 'check', name, status: textValue(entry.status), conclusion: textValue(entry.conclusion) }
  })

/**
 * Unlike the other readers this one maps, so a review is kept even when both author and state are
 * unknown.
 */
const reviewRows = (result: JsonRecord): GitProjectRow[] =>
  records(result.reviews).map((entry) => ({
    kind: 'review',
    author: loginOf(entry),
    state: textValue(entry.state),
  }))

const commentRows = (result: JsonRecord): GitProjectRow[] =>
  records(result.comments).flatMap((entry) => {
    const body = firstLine(entry.body)
    return body === undefined ? [] : [{ kind: 'comment', author: loginOf(entry), body }]
  })

/**
 * A comparison may be wrapped in compare or be the result itself. Rows and summary both go through
 * here, so they read the same record.
 */
const comparisonOf = (result: JsonRecord): JsonRecord => record(result.compare) ?? result

const comparisonRows = (result: JsonRecord): GitProjectRow[] => {
  const comparison = comparisonOf(result)
  // Commits go first, so when the cap on rows applies, files are the first to be cut.
  return [...commitRows(comparison), ...fileRows(comparison)]
}

const comparisonSummary = (result: JsonRecord): string | undefined => {
  const { ahead_by, behind_by } = comparisonOf(result)
  const [ahead, behind] = [numericValue(ahead_by), numericValue(behind_by)]
  // The test is against undefined, not for truth, so a count of zero still reads as '0 ahead'.
  // Only an absent count turns into false and is filtered out.
  const parts = [ahead !== undefined && `${ahead} ahead`, behind !== undefined && `${behind} behind`]
  return parts.filter(Boolean).join(', ') || undefined
}

/**
 * Keys must match the action as actionOf returns it, which is in lower case: a call with 'PRS.GET'
 * ends up at 'prs.get'. An action without an entry gives no rows, but its step still has a title.
 */
const ROWS_BY_ACTION: Readonly<Record<string, (result: JsonRecord) => GitProjectRow[]>> = {
  'projects.list': projectRows,
  'repo.info': repositoryRows,
  'branches.list': branchRows,
  'prs.list': pullRequestRows,
  'prs.get': pullRequestDetails,
  'prs.files': fileRows,
  'prs.commits': commitRows,
  'prs.checks': checkRows,
  'prs.reviews': reviewRows,
  'prs.comments': commentRows,
  'commits.compare': comparisonRows,
}

/** None for the tools of other families. */
export const gitProjectStepModel = (
  name: string | null | undefined,
  argumentsText: string | null | undefined,
  resultText: string | null | undefined,
) => {
  // The label doubles as the test for the family: without one the tool isn't a project tool, and
  // nothing further is parsed.
  const title = gitProjectStepLabel(name, argumentsText)
  if (title === undefined) return undefined
  const call = parseJsonRecord(argumentsText)
  const action = actionOf(call) ?? ''
  const result = parseJsonRecord(resultText)
  // Rows need both a result that parsed as a record and a reader for the action; otherwise the
  // list is empty and the cap and the count below work on zero rows.
  const rows = (result && lookUp(ROWS_BY_ACTION, action)?.(result)) ?? []
  // The count of hidden rows comes from the full list, before the cut. The raw text is given only
  // when the result is no record, for example a plain error message or a JSON array.
  return {
    action,
    title,
    repo: textValue(record(result?.binding)?.repo_full_name) ?? textValue(result?.full_name),
    state: textValue(call?.state),
    summary: result && action === 'commits.compare' ? comparisonSummary(result) : undefined,
    rows: rows.slice(0, MOST_ROWS),
    moreCount: Math.max(0, rows.length - MOST_ROWS),
    /** As it came. */
    rawPreview: result ? undefined : textValue(resultText),
  }
}
