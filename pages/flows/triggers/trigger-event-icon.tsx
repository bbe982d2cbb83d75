/*
 * Chooses the icon of an event by looking for whole words in its label, with a bolt when none is
 * found.
 */
import { FileText, List, Plus, RefreshCw, Search, Trash2, Zap } from 'lucide-react'
import type { ReactElement } from 'react'

/**
 * The order decides, as the first match wins: "List new files" gets the plus, not the list. An
 * underscore doesn't end a word for `\b`, so "file_created" matches nothing here while "file
 * created" does.
 */
const ICONS: readonly { words: RegExp; icon: ReactElement }[] = [
  { words: /\b(?:new|created?|added)\b/, icon: <Plus /> },
  { words: /\b(?:updated?|changed)\b/, icon: <RefreshCw /> },
  { words: /\b(?:deleted?|removed)\b/, icon: <Trash2 /> },
  { words: /\b(?:list|all)\b/, icon: <List /> },
  { words: /\b(?:search|find|query|resolve|ask)\b/, icon: <Search /> },
  { words: /\b(?:get|read|fetch)\b/, icon: <FileText /> },
]

/** What an event is about, by the words of its name. */
export const triggerEventIcon = (label: string): ReactElement => {
  const name = label.toLowerCase()
  return ICONS.find(({ words }) => words.test(name))?.icon ?? <Zap />
}
