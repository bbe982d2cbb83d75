import { useCallback, useEffect, useState } from 'react'
import { ownKey } from '../accounts/user-key'
import { parseJsonList } from '../json-record'
import { onStoredElsewhere, readStored, storedKeys, tryToStore } from '../page-storage'
import { createAtomStore } from './atom-store'

const CONVERSATION = 'orvel:draft:conv:'
const NEW_AGENT = 'orvel:draft:new-agent:'

type Part = string | null | undefined

const keyOf = (prefix: string, ...parts: Part[]): string | null =>
  parts.every(Boolean) ? prefix + parts.join(':') : null

/** The user is named by id, else by the identity provider's id, else by e-mail; null until all parts are known. */
export const conversationDraftKey = (userId: Part, scopeId: Part, conversation: Part): string | null =>
  keyOf(CONVERSATION, userId, scopeId, conversation)

const UNSENT = 'unsent'

/** What is written for a conversation is kept below it until it has arrived. */
export const unsentKey = (userId: Part, sessionId: Part): string | null =>
  conversationDraftKey(userId, UNSENT, sessionId)

/** Tells of conversations whether something that the user has written there is kept as unsent. */
export function unsentNow(userId: Part): (sessionId: Part) => boolean {
  const keys = storedKeys('localStorage').filter((key) => key.includes(`:${UNSENT}:`))
  return (sessionId) => keys.some((key) => key.startsWith(`${unsentKey(userId, sessionId)}:`))
}

/** The page's account is part of it. */
export function newAgentDraftKey(scopeId: Part, projectId: Part): string | null {
  const name = keyOf(NEW_AGENT, scopeId, projectId)
  return name && ownKey(name)
}

export const draftScopeId = (companyId: Part, fallbackId?: Part): string | null =>
  companyId || fallbackId || null

interface DraftPresence {
  keysWithDraft: ReadonlySet<string>
  /** The text that was written last is longer than what is left of the storage. */
  keyWithoutRoom: string | null
  setHasDraft: (key: string, hasDraft: boolean) => void
  forget: (isMeant: (key: string) => boolean) => void
}

/** Which conversations hold an unsent text, as far as this page has seen them written. */
export const draftPresenceStore = createAtomStore<DraftPresence>((setState, getState) => ({
  keysWithDraft: new Set(),
  keyWithoutRoom: null,
  setHasDraft: (key, hasDraft) => {
    const { keysWithDraft } = getState()
    if (keysWithDraft.has(key) === hasDraft) return
    const others = [...keysWithDraft].filter((other) => other !== key)
    setState({ keysWithDraft: new Set(hasDraft ? [...others, key] : others) })
  },
  forget: (isMeant) =>
    setState(({ keysWithDraft }) => ({
      keysWithDraft: new Set([...keysWithDraft].filter((key) => !isMeant(key))),
    })),
}))

export const hasDraft = (key: string | null): boolean =>
  key !== null && draftPresenceStore.getState().keysWithDraft.has(key)

export const useHasDraft = (key: string | null): boolean =>
  draftPresenceStore(({ keysWithDraft }) => key !== null && keysWithDraft.has(key))

/** Texts on their way. Until they have arrived, another start of the application finds them again. */
const leaving = new Map<string, readonly string[]>()
const ON_THEIR_WAY = 'orvel:draft:on-their-way'

/** Told to the windows that are open, and kept for none that opens later. */
function tellLeaving(key: string, texts: readonly string[]): void {
  tryToStore('localStorage', ON_THEIR_WAY, JSON.stringify([key, ...texts]))
  tryToStore('localStorage', ON_THEIR_WAY, null)
}

globalThis.addEventListener?.('storage', ({ key: place, newValue }) => {
  if (place !== ON_THEIR_WAY || newValue === null) return
  const [key, ...texts] = parseJsonList(newValue) as string[]
  leaving.set(key!, texts)
  dispatchEvent(new StorageEvent('storage', { key: key!, newValue: readStored('localStorage', key!) }))
})

/** Texts that were written one after the other, as one. */
export const joinTexts = (...texts: readonly string[]): string => texts.filter(Boolean).join('\n\n')

/** What stands under the key, without what is on its way. */
function ownPart(key: string, stored: string): string {
  const sent = joinTexts(...(leaving.get(key) ?? []))
  return sent && stored.startsWith(sent) ? stored.slice(sent.length).replace(/^\n\n/, '') : stored
}

const readDraft = (key: string | null): string =>
  key === null ? '' : ownPart(key, readStored('localStorage', key) ?? '')

function notePresence(key: string, text: string): void {
  if (key.startsWith(CONVERSATION)) draftPresenceStore.getState().setHasDraft(key, text.trim() !== '')
}

/** Keeps what somebody is writing; null removes it. */
export function storeWriting(key: string, text: string | null): void {
  const keyWithoutRoom = tryToStore('localStorage', key, text) ? null : key
  if (draftPresenceStore.getState().keyWithoutRoom !== keyWithoutRoom)
    draftPresenceStore.setState({ keyWithoutRoom })
}

function storeDraft(key: string, text: string): void {
  storeWriting(key, joinTexts(...(leaving.get(key) ?? []), text) || null)
  notePresence(key, text)
}

/** The storage tells every window but the one that has changed it. */
function showStored(key: string, text: string): void {
  const newValue = joinTexts(...(leaving.get(key) ?? []), text)
  window.dispatchEvent(new StorageEvent('storage', { key, newValue }))
}

function keepDraft(key: string, ...texts: readonly string[]): void {
  const draft = joinTexts(...texts)
  storeDraft(key, draft)
  showStored(key, draft)
}

/** Keeps a text that could not be sent for whoever comes back, above what has been begun there since. */
export function keepUnsentText(key: string | null, text: string): void {
  if (key !== null) keepDraft(key, text, readDraft(key))
}

/** Keeps a text that was written for a conversation beside its composer, below what had been begun there. */
export function addToDraft(key: string | null, text: string): void {
  if (key !== null) keepDraft(key, readDraft(key), text)
}

/** For whoever begins anew: the text goes, also where it is in sight. Answers what it was. */
export function discardDraft(key: string | null): string {
  if (key === null) return ''
  const text = readDraft(key)
  keepDraft(key)
  return text
}

/** By the key of a conversation that opens next: where its text has been begun. */
const begunUnder = new Map<string, string>()

/** What is being written under `from` goes on in the conversation of the other key, once that is in sight. */
export function handOnDraft(from: string | null, key: string | null): void {
  if (from !== null && key !== null) begunUnder.set(key, from)
}

function takeOver(key: string): void {
  const from = begunUnder.get(key)
  if (from === undefined) return
  begunUnder.delete(key)
  keepUnsentText(key, discardDraft(from))
}

/** Has what was kept under `from`, before it was known which conversation it is for, go on in that one. */
export function useTakenOver(from: string | null, key: string | null): void {
  useEffect(() => {
    if (from === null || key === null) return undefined
    const take = (text: string | null) => {
      if (text) keepUnsentText(key, discardDraft(from))
    }
    take(readDraft(from))
    return onStoredElsewhere(from, take)
  }, [from, key])
}

function keepUntil(sending: Promise<unknown>, key: string): void {
  const text = readDraft(key)
  const others = () => {
    const texts = leaving.get(key) ?? []
    return texts.filter((_one, place) => place !== texts.indexOf(text))
  }
  leaving.set(key, [...(leaving.get(key) ?? []), text])
  tellLeaving(key, leaving.get(key)!)
  // Where this window closes, the text is in reach of the others again.
  const giveUp = () => tellLeaving(key, others())
  addEventListener('pagehide', giveUp)
  const forget = () => {
    removeEventListener('pagehide', giveUp)
    const draft = readDraft(key)
    leaving.set(key, others())
    storeDraft(key, draft)
    tellLeaving(key, leaving.get(key)!)
  }
  sending.then(forget, forget)
}

const NO_ROOM = new Error('This device has no room for it. Send it or copy it before you leave.')

/** Why what was written last under the key would be lost with the page. */
export const useRoomFailure = (key: string | null): Error | null =>
  draftPresenceStore(({ keyWithoutRoom }) => key !== null && keyWithoutRoom === key) ? NO_ROOM : null

/**
 * The text of a composer, kept under its key from the first letter until it is sent. A text that was begun before
 * its conversation had a key moves to the new key; no text moves from one conversation to another. The failure says why
 * the text would be lost with the page.
 */
export function usePersistedDraft(
  key: string | null,
): [
  text: string,
  setText: (text: string) => void,
  clear: (sending?: Promise<unknown>) => void,
  failure: Error | null,
] {
  // What was read isn't written back: another window may have gone on with it.
  const [draft, setDraft] = useState(() => ({ key, text: readDraft(key), isStored: true }))
  if (draft.key !== key) {
    const moves = draft.key === null && draft.text.trim() !== ''
    setDraft({ key, text: moves ? draft.text : readDraft(key), isStored: !moves })
  }

  useEffect(() => {
    if (draft.key === null) return
    if (draft.isStored) notePresence(draft.key, draft.text)
    else storeDraft(draft.key, draft.text)
  }, [draft])

  // What is written in another window of the conversation goes on here, and what was begun before there was one.
  useEffect(() => {
    if (key === null) return undefined
    const show = (text: string | null) => setDraft({ key, text: ownPart(key, text ?? ''), isStored: true })
    const end = onStoredElsewhere(key, show)
    takeOver(key)
    return end
  }, [key])

  const setText = useCallback(
    (text: string) =>
      setDraft((draft) => (draft.text === text ? draft : { ...draft, text, isStored: false })),
    [],
  )
  const clear = useCallback(
    (sending?: Promise<unknown>) => {
      setText('')
      if (key === null) return
      if (sending) keepUntil(sending, key)
      // The screen may be gone before its effects run again.
      storeDraft(key, '')
    },
    [key, setText],
  )
  return [draft.text, setText, clear, useRoomFailure(key)]
}
