import { useAtomValue } from '@effect/atom-react'
import { Atom } from 'effect/reactivity'
import { atomRegistry } from '../atom-registry'
import { isRecord } from '../json-record'
import { readStoredRecord, writeStored, writeStoredValue } from '../page-storage'

type Update<State> = Partial<State> | ((state: State) => Partial<State>)
type SetState<State> = (update: Update<State>, replace?: boolean) => void

/** Answers the initial state: data and the actions that change it, in one record. */
type StateCreator<State> = (setState: SetState<State>, getState: () => State) => State

interface PersistOptions<State> {
  /** The local storage key. */
  name: string
  version?: number
  /** The part of the state that is saved; without it all of it. */
  partialize?: (state: State) => Partial<State>
}

type PersistedCreator<State> = StateCreator<State> & { persist: PersistOptions<State> }

export interface AtomStore<State> {
  /** For a screen: the selected value, redrawing when it changes. */
  (): State
  <Selected>(select: (state: State) => Selected): Selected
  getState: () => State
  setState: SetState<State>
  getInitialState: () => State
  subscribe: (listener: (state: State, previous: State) => void) => () => void
  atom: Atom.Writable<State>
  persist: { rehydrate: () => void; clearStorage: () => void }
}

/** Lets a store survive a restart. */
export const withPersist = <State extends object>(
  creator: StateCreator<State>,
  persist: PersistOptions<State>,
): PersistedCreator<State> =>
  Object.assign<StateCreator<State>, { persist: PersistOptions<State> }>(
    (setState, getState) => creator(setState, getState),
    { persist },
  )

/** What was saved under the name; nothing when it is missing or damaged. */
function readSaved<State>(name: string): Partial<State> {
  const { state } = readStoredRecord('localStorage', name)
  return isRecord(state) ? (state as Partial<State>) : {}
}

const wholeState = (state: unknown) => state

function makeStore<State extends object>(
  creator: StateCreator<State> | PersistedCreator<State>,
): AtomStore<State> {
  const persist = 'persist' in creator ? creator.persist : undefined
  const getState = () => atomRegistry.get(atom)

  const setState: SetState<State> = (update, replace = false) => {
    const state = getState()
    const next = typeof update === 'function' ? update(state) : update
    if (next === state) return
    atomRegistry.set(atom, replace ? (next as State) : { ...state, ...next })
    if (!persist) return
    const { name, version = 0, partialize = wholeState } = persist
    writeStoredValue('localStorage', name, { state: partialize(getState()), version })
  }

  const created = creator(setState, getState)
  const initialState: State = persist ? { ...created, ...readSaved<State>(persist.name) } : created
  const atom = Atom.make(initialState).pipe(Atom.keepAlive, Atom.withLabel(persist?.name ?? 'store'))

  const useStore = (select = wholeState as (state: State) => unknown) => useAtomValue(atom, select)
  return Object.assign(useStore, {
    atom,
    getState,
    setState,
    getInitialState: () => initialState,
    subscribe: (listener: (state: State, previous: State) => void) => {
      let latest = getState()
      return atomRegistry.subscribe(atom, (state) => {
        const previous = latest
        latest = state
        listener(state, previous)
      })
    },
    persist: {
      rehydrate: () => {
        if (persist) atomRegistry.update(atom, (state) => ({ ...state, ...readSaved<State>(persist.name) }))
      },
      clearStorage: () => {
        if (persist) writeStored('localStorage', persist.name, null)
      },
    },
  }) as AtomStore<State>
}

/** Client state in one atom that lives as long as the page. The empty call lets the state's type be named. */
export function createAtomStore<State extends object>(): (creator: StateCreator<State>) => AtomStore<State>
export function createAtomStore<State extends object>(creator: StateCreator<State>): AtomStore<State>
export function createAtomStore<State extends object>(creator?: StateCreator<State>) {
  return creator ? makeStore(creator) : makeStore<State>
}
