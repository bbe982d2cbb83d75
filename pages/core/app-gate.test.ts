/*
 * Runs the gate's decisions as a table over one settled member, where each row overrides just the
 * facts that matter to it. `gate` flattens a decision into one string, 'app' or the address of the
 * redirect, so that the rows can compare plain text. The last test covers `orgCheckDestination`,
 * which builds on the same decision but must not answer with the bare onboarding page.
 */
import { describe, expect, it } from 'vitest'
import { type AppGateInput, decideAppGate, orgCheckDestination } from './app-gate'

/** A member with one active workspace and nothing left to do. */
const settled: AppGateInput = {
  isSuperAdmin: false,
  onboardingCompleted: true,
  isOrgCreator: false,
  workspaceCount: 1,
  hasActiveWorkspace: true,
  activeWorkspaceId: 'w1',
  resumePath: null,
  resumeCompanyId: null,
}
const none = { hasActiveWorkspace: false, activeWorkspaceId: null }
const newcomer = { ...none, workspaceCount: 0, onboardingCompleted: false }
/**
 * The active workspace stays 'w1' from `settled`, so with three workspaces a record of 'w1' counts
 * and one of 'w2' does not.
 */
const creator = { isOrgCreator: true, onboardingCompleted: false }

const gate = (facts: Partial<AppGateInput>): string => {
  const decision = decideAppGate({ ...settled, ...facts })
  return decision.kind === 'app' ? 'app' : decision.to
}

describe('the app gate', () => {
  // Some rows pin the order of the checks. With two workspaces and none active, choosing one comes
  // before the resume record; with a single inactive workspace the record comes first, and
  // '/onboarding/goals' wins over '/select-workspace'.
  it.each<[string, Partial<AppGateInput>, string]>([
    ['a settled member', {}, 'app'],
    ['a super administrator with nothing at all', { ...newcomer, isSuperAdmin: true }, 'app'],
    [
      'several workspaces, none active, though a resume record exists',
      { ...none, ...creator, workspaceCount: 2, resumePath: '/onboarding/goals' },
      '/select-workspace',
    ],
    ['one workspace, not active', none, '/select-workspace'],
    [
      'a creator who left off at the goals, workspace not active',
      { ...none, ...creator, resumePath: '/onboarding/goals' },
      '/onboarding/goals',
    ],
    ['no workspace, onboarding ahead', newcomer, '/onboarding'],
    ['no workspace, onboarding done', { ...none, workspaceCount: 0 }, 'app'],
    ['a creator at the start', creator, '/onboarding/role'],
    ['a member who has not onboarded', { onboardingCompleted: false }, 'app'],
    [
      'a creator whose record belongs to another workspace',
      { ...creator, workspaceCount: 3, resumePath: '/onboarding/source', resumeCompanyId: 'w2' },
      'app',
    ],
    [
      'a creator whose record belongs to the active workspace',
      { ...creator, workspaceCount: 3, resumePath: '/onboarding/source', resumeCompanyId: 'w1' },
      '/onboarding/source',
    ],
    ['the bare start never comes back', { ...creator, resumePath: '/onboarding' }, '/onboarding/role'],
    [
      'adding a workspace, none chosen yet, another active',
      { isOrgCreator: true, resumePath: '/onboarding/create-org?mode=add-workspace' },
      'app',
    ],
    [
      'adding a workspace after onboarding was done',
      { isOrgCreator: true, resumePath: '/onboarding/role?mode=add-workspace', resumeCompanyId: 'w1' },
      '/onboarding/role?mode=add-workspace',
    ],
    ['a finished onboarding', { isOrgCreator: true, resumePath: '/onboarding/goals' }, 'app'],
    ['a record that is no onboarding page', { ...creator, resumePath: '/settings' }, '/onboarding/role'],
  ])('%s', (_case, facts, expected) => {
    expect(gate(facts)).toBe(expected)
  })
})

it('never sends the first onboarding step to itself', () => {
  // The gate answers '/onboarding' here, the very step that asks, so a newcomer who is no creator
  // falls through to the dashboard.
  expect(orgCheckDestination({ ...settled, ...newcomer })).toBe('/')
  // For a creator the same bare redirect turns into the role step.
  expect(orgCheckDestination({ ...settled, ...newcomer, isOrgCreator: true })).toBe('/onboarding/role')
  expect(orgCheckDestination({ ...settled, ...none })).toBe('/select-workspace')
  expect(orgCheckDestination(settled)).toBe('/')
})
