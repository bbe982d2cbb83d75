/** The menu that opens in the composer behind "@", "#" and "/": what it offers, and what is done with a choice. */
import { useCallback, useId, useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { useWorkspaceQuery } from '@/core/data/workspace-query'
import { projectsApi } from '@/core/endpoints/projects'
import { ROUTES } from '@/core/paths'
import { queryKeys } from '@/core/query/query-keys'
import { useLatest } from '@/core/use-latest'
import type { ComposerField } from './composer-field'
import { type ChipLookups, markupNodes } from './editor-markup'
import {
  findTrigger,
  flattenProjectFileTree,
  mentionMenuItems,
  type MenuTrigger,
  type ProjectPath,
  skillMenuEntries,
  type SpecialMentions,
} from './menu-items'
import type { SuggestionItem } from './suggestion-menu'

interface SuggestionOptions {
  field: () => ComposerField | null
  lookups: ChipLookups
  projectId: string | null | undefined
  enableSkills: boolean
  mentions?: SpecialMentions | undefined
}

interface OpenMenu extends MenuTrigger {
  /** None until the user has gone to an entry. */
  activeIndex: number | null
}

const NO_FILES: readonly ProjectPath[] = []
const NO_ITEMS: readonly SuggestionItem[] = []

/** The name that is being typed at the caret. Only the caret's own text is read. */
function readTrigger(editor: HTMLElement, enableSkills: boolean): MenuTrigger | null {
  // A selection that spans text opens no menu, nor does a caret outside the editor or between
  // elements.
  const { isCollapsed, focusNode, focusOffset } = document.getSelection() ?? {}
  if (!isCollapsed || !(focusNode instanceof Text) || !editor.contains(focusNode)) return null
  // Reads up to the caret only: what stands after it is not part of the query.
  const found = findTrigger(focusNode.data.slice(0, focusOffset), enableSkills)
  // The node is kept with the find, because the offset means nothing without the text it counts
  // in.
  return found && { ...found, textNode: focusNode }
}

const isSameTrigger = (a: MenuTrigger, b: MenuTrigger): boolean =>
  a.trigger === b.trigger && a.query === b.query && a.textNode === b.textNode && a.atOffset === b.atOffset

export function useSuggestions({
  field,
  lookups,
  projectId,
  enableSkills,
  mentions = {},
}: SuggestionOptions) {
  const { broadcasts, groups, chrome, canvas } = mentions
  const listId = useId()
  const navigate = useNavigate()
  const [menu, setMenu] = useState<OpenMenu | null>(null)
  const { trigger, query = '' } = menu ?? {}

  // Files are fetched only once "@" is typed and there is a project, which is also what makes
  // projectId! hold in the query.
  const { data: files = NO_FILES } = useWorkspaceQuery({
    queryKey: (companyId) => queryKeys.projects.files(companyId, projectId),
    queryFn: () => projectsApi.getFiles(projectId!),
    enabled: trigger === '@' && Boolean(projectId),
    staleTime: 60_000,
    select: (tree) => flattenProjectFileTree(tree),
  })

  const { orgUsers, channels, connections, skills } = lookups
  // No trigger means no items, and no items means that the menu is closed. "/" offers skills
  // alone; the other triggers share the mention sources.
  const items = useMemo((): readonly SuggestionItem[] => {
    if (!trigger) return NO_ITEMS
    if (trigger === '/') return skillMenuEntries(skills, query)
    const sources = { orgUsers, channels, connections, files }
    return mentionMenuItems(trigger, query, sources, { broadcasts, groups, chrome, canvas })
  }, [trigger, query, skills, orgUsers, channels, connections, files, broadcasts, groups, chrome, canvas])

  const detectMenuTrigger = useCallback(() => {
    const editor = field()?.element
    const found = editor ? readTrigger(editor, enableSkills) : null
    setMenu((menu) => {
      if (!found) return null
      // Keeps the old object while the trigger is unchanged, so that the entry the user has gone
      // to stays active. A changed query starts again without one.
      return menu && isSameTrigger(menu, found) ? menu : { ...found, activeIndex: null }
    })
  }, [field, enableSkills])
  const close = useCallback(() => setMenu(null), [])
  const setActiveIndex = useCallback(
    (activeIndex: number) =>
      setMenu((menu) => (menu && menu.activeIndex !== activeIndex ? { ...menu, activeIndex } : menu)),
    [],
  )
  // The menu is read at the moment of the pick, so pick needn't be made anew with each letter
  // typed.
  const latestMenu = useLatest(menu)
  const pick = useCallback(
    (item: SuggestionItem) => {
      const menu = latestMenu()
      if (!menu) return
      close()
      // An item without markup has nothing to insert: it leads to the skills page, and the typed
      // text stays as it is.
      if (item.markup === null) {
        void navigate(ROUTES.SKILLS)
        return
      }
      const { textNode, atOffset, query } = menu
      const chip = markupNodes(item.markup, lookups)
      // The 1 is the trigger character itself. With "/" at 7 and the query "dep", the chip takes
      // the place of 7 to 11.
      field()?.replaceWithChip(textNode, atOffset, atOffset + 1 + query.length, chip)
    },
    [latestMenu, close, lookups, field, navigate],
  )

  const isOpen = items.length > 0
  // "/tmp" is no skill: where none fits, Enter sends the message, and the arrows lead to what is offered.
  const firstIndex = query && items[0]?.markup === null ? -1 : 0
  // The list may have shrunk since the user chose: an index of 5 in a list of three becomes 2, and
  // an empty list gives -1.
  const activeIndex = Math.min(menu?.activeIndex ?? firstIndex, items.length - 1)
  // Undefined at -1, which is how Enter and Tab fall through to the editor below.
  const active = items[activeIndex]
  /** Answers whether the key was for the menu. */
  const handleKey = (key: string): boolean => {
    // With the menu closed each key belongs to the editor.
    if (!isOpen) return false
    // From -1 the first press leads to 0. Both arrows stop at the ends and don't wrap around, but
    // still count as the menu's, so the caret stays where it is.
    if (key === 'ArrowDown') setActiveIndex(Math.min(activeIndex + 1, items.length - 1))
    else if (key === 'ArrowUp') setActiveIndex(Math.max(activeIndex - 1, 0))
    else if (active && (key === 'Enter' || key === 'Tab')) pick(active)
    else if (key === 'Escape') close()
    else return false
    return true
  }
  return {
    listId,
    trigger,
    items,
    isOpen,
    activeIndex,
    setActiveIndex,
    pick,
    handleKey,
    close,
    detectMenuTrigger,
  }
}
