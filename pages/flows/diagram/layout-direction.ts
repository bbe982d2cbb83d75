/*
 * Keeps the chosen direction of a flow in local storage, and hands the direction in use to the
 * cards through a React context.
 */
import { createContext, useContext } from 'react'
import { readStored, writeStored } from '@/core/page-storage'
import type { LayoutDirection } from './canvas-sizes'

const STORAGE_KEY = 'flow-builder-layout-direction'

/**
 * Whatever is not a stored 'TB', a missing value too, reads as 'LR'.
 */
export const readLayoutDirection = (): LayoutDirection =>
  readStored('localStorage', STORAGE_KEY) === 'TB' ? 'TB' : 'LR'

export const storeLayoutDirection = (direction: LayoutDirection): void =>
  writeStored('localStorage', STORAGE_KEY, direction)

const Direction = createContext<LayoutDirection>('TB')

/** Tells the cards which way the flow runs. */
export const FlowLayoutDirectionProvider = Direction
export const useFlowLayoutDirection = (): LayoutDirection => useContext(Direction)
