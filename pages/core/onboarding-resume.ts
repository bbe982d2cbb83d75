/**
 * The onboarding page that a user was on last, so that a reload or a new window continues there. The record is
 * kept per window and for all windows; a window finds its own page first.
 */
import { readStoredRecord, type StorageArea, writeStored, writeStoredValue } from './page-storage'
import { isOnboardingPath, ROUTES } from './paths'

const STORAGE_KEY = 'orvel_onboarding_resume'
const ANY_ORIGIN = 'https://pages.invalid'
const KEPT_PARAMETERS = ['mode', 'invite', 'from']

interface OnboardingResumeRecord {
  userId: string
  path: string
  companyId: string | null
}

type OnboardingResume = Omit<OnboardingResumeRecord, 'userId'>

/** The path with only the parameters that onboarding reads; null for anything but an onboarding page. */
export const normalizeResumePath = (path: string): string | null => {
  if (!path.startsWith('/') || !URL.canParse(path, ANY_ORIGIN)) return null
  const url = new URL(path, ANY_ORIGIN)
  if (!isOnboardingPath(url.pathname)) return null
  const kept = new URLSearchParams()
  for (const name of KEPT_PARAMETERS) {
    const value = url.searchParams.get(name)
    if (value) kept.set(name, value)
  }
  return kept.size > 0 ? `${url.pathname}?${kept}` : url.pathname
}

const readOnboardingResumeFrom = (area: StorageArea): OnboardingResumeRecord | null => {
  const stored = readStoredRecord(area, STORAGE_KEY)
  if (typeof stored.userId !== 'string' || typeof stored.path !== 'string') return null
  const path = normalizeResumePath(stored.path)
  if (!path) return null
  const companyId = typeof stored.companyId === 'string' && stored.companyId ? stored.companyId : null
  return { userId: stored.userId, path, companyId }
}

export const saveOnboardingResume = (userId: string, path: string, companyId: string | null = null): void => {
  const normalized = normalizeResumePath(path)
  if (!userId || !normalized) return
  const record: OnboardingResumeRecord = { userId, path: normalized, companyId: companyId || null }
  writeStoredValue('localStorage', STORAGE_KEY, record)
  writeStoredValue('sessionStorage', STORAGE_KEY, record)
}

export const readOnboardingResume = (userId: string | undefined): OnboardingResume | null => {
  if (!userId) return null
  for (const area of ['sessionStorage', 'localStorage'] as const) {
    const record = readOnboardingResumeFrom(area)
    if (record?.userId === userId) return { path: record.path, companyId: record.companyId }
  }
  return null
}

/** Leaves another user's record in place; without a user, every record goes. */
export const clearOnboardingResume = (userId?: string): void => {
  for (const area of ['localStorage', 'sessionStorage'] as const) {
    const record = readOnboardingResumeFrom(area)
    if (!userId || !record || record.userId === userId) writeStored(area, STORAGE_KEY, null)
  }
}

/** The first two steps come before any workspace, so they belong to none. */
export const resumeCompanyIdForPath = (path: string, companyId: string | null): string | null =>
  path === ROUTES.ONBOARDING || path === ROUTES.ONBOARDING_CREATE_ORG ? null : companyId
