import { RegistryContext } from '@effect/atom-react'
import { AtomRegistry } from 'effect/reactivity'
import { createElement, type ReactNode } from 'react'

/** The page's atoms: the query cache, the stores and the screens all read and write them here. */
export const atomRegistry = AtomRegistry.make()

/** Lets the screens below read `atomRegistry`; without it they would read a registry of their own, which stays empty. */
export const AtomRegistryProvider = ({ children }: { children?: ReactNode }) =>
  createElement(RegistryContext.Provider, { value: atomRegistry }, children)
