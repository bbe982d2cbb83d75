/** How steps are named that look something up: in files, on the web, in the agent's memory. */
import { cutText } from '@/core/cut-text'
import { type JsonRecord, parseJsonRecord, textValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { LABEL_LIMIT, lastPathSegment, shortUrlLabel } from './step-text'
import { normalizeToolName } from './tool-names'

/**
 * For the value of one chip; the label as a whole has a limit of its own.
 */
const CHIP_LIMIT = 28

type ShortForm = (value: string) => string

const whole: ShortForm = (value) => value
const cut: ShortForm = (value) => cutText(value, CHIP_LIMIT)
/**
 * Cut first and quoted afterwards, so the closing quote is kept.
 */
const quoted: ShortForm = (value) => `“${cut(value)}”`
const address: ShortForm = (value) => shortUrlLabel(value)

interface SearchTool {
  action: string
  /**
   * Their order here is the order in which the values appear in the chips, the label and the full
   * title.
   */
  chips: readonly (readonly [key: string, shortForm: ShortForm])[]
  /** Stay out of the full title. */
  untitled?: string
  /** The full title without any value. */
  bareTitle?: string
}

/**
 * Shared by two tools, whose models differ only in `kind`.
 */
const memorySearch: SearchTool = { action: 'Search memory', chips: [['query', quoted]] }

const SEARCH_TOOLS: Readonly<Record<string, SearchTool>> = {
  grep: {
    action: 'Grep',
    chips: [
      ['pattern', quoted],
      ['path', lastPathSegment],
      ['include', whole],
    ],
    untitled: 'include',
  },
  find_files: {
    action: 'Find',
    chips: [
      ['pattern', cut],
      ['path', lastPathSegment],
    ],
  },
  list_dir: { action: 'List', chips: [['path', cut]], bareTitle: 'List directory' },
  webfetch: { action: 'Fetch', chips: [['url', address]] },
  websearch: { action: 'Search', chips: [['query', quoted]] },
  search_memory: memorySearch,
  search_facts: memorySearch,
  load_skill: {
    action: 'Skill',
    chips: [
      ['name', whole],
      ['path', whole],
    ],
  },
}

const chipsOf = ({ chips }: SearchTool, call: JsonRecord) =>
  chips.flatMap(([key, shortForm]) => {
    // A value that the call lacks leaves no chip. One that is there is kept twice: shortened as
    // `text`, whole as `title`.
    const title = textValue(call[key])
    return title === undefined ? [] : [{ key, chip: { text: shortForm(title), title, mono: true } }]
  })

/** None for the tools of other families. */
export const searchStepModel = (
  name: string | null | undefined,
  argumentsText: string | null | undefined,
) => {
  const kind = normalizeToolName(name)
  const tool = lookUp(SEARCH_TOOLS, kind)
  if (!tool) return undefined
  // Without readable arguments there are no chips, and the model still names the action.
  const chips = chipsOf(tool, parseJsonRecord(argumentsText) ?? {})
  // Made from the whole values. A `grep` for "foo" with the include "*.ts" has two chips, but its
  // full title is "Grep foo".
  const values = chips.filter(({ key }) => key !== tool.untitled).map(({ chip }) => chip.title)
  return {
    kind,
    action: tool.action,
    chips: chips.map(({ chip }) => chip),
    fullTitle: values.length === 0 ? (tool.bareTitle ?? tool.action) : [tool.action, ...values].join(' '),
  }
}

export const searchStepLabel = (
  name: string | null | undefined,
  argumentsText: string | null | undefined,
  limit = LABEL_LIMIT,
): string | undefined => {
  const model = searchStepModel(name, argumentsText)
  // Unlike the full title, this takes the short texts of all chips, the untitled one too: the same
  // `grep` reads "Grep “foo” *.ts". `bareTitle` isn't used, so `list_dir` without a path is just
  // "List".
  return model && cutText([model.action, ...model.chips.map(({ text }) => text)].join(' '), limit)
}
