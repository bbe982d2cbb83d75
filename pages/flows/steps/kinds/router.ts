import { GitBranch } from 'lucide-react'
import { isFilledText, isRecord, type JsonRecord, textValue } from '@/core/json-record'
import { type CheckedStep, type FlowBranch, isBlank, type StepKind, stepPanel } from '../step-kind'

const OTHERWISE: FlowBranch = { label: 'default', title: 'Otherwise' }

/** As they are stored: a graph of any age may hold anything there. */
export const routerCases = ({ cases }: JsonRecord): readonly JsonRecord[] =>
  Array.isArray(cases) ? cases.map((one: unknown) => (isRecord(one) ? one : {})) : []

function routerBranches(config: JsonRecord): FlowBranch[] {
  const names = routerCases(config)
    .map(({ name }) => name)
    .filter(isFilledText)
  return [...(names.length ? names : ['Branch 1']).map((name) => ({ label: name, title: name })), OTHERWISE]
}

export const isRouterIncomplete = (config: JsonRecord): boolean => {
  const cases = routerCases(config)
  return isBlank(config.value) || cases.length === 0 || cases.some(({ name }) => isBlank(name))
}

function checkRouter({ config, hasBranch }: CheckedStep): string[] {
  const names = routerCases(config).map(({ name }) => textValue(name))
  const unnamed = names.length === 0 ? 'Add at least one named branch' : 'Every branch needs a name'
  return [
    ...(isBlank(config.value) ? ['Router value is required — set the expression to match on'] : []),
    ...(names.length && names.every(Boolean) ? [] : [unnamed]),
    ...names
      .filter((name) => name !== undefined && !hasBranch(name))
      .map((name) => `Branch "${name}" is empty — add at least one step (Otherwise may stay empty)`),
  ]
}

const newCase = (name: string) => ({ name, operator: '==', operand: '' })

export const routerStep: StepKind = {
  type: 'ROUTER',
  name: 'Router',
  look: { icon: GitBranch, accent: 'bg-hue-slate/12 text-hue-slate', label: 'Router' },
  card: { kind: 'routerNode' },
  offer: {
    id: 'router',
    category: 'utility',
    config: () => ({ value: '', cases: [newCase('Branch 1'), newCase('Branch 2')] }),
  },
  branches: routerBranches,
  check: checkRouter,
  Panel: stepPanel(async () => (await import('../../panels/router-config-panel')).RouterConfigPanel),
}

/** Two kinds of the past. A graph that holds them is rewritten when it is loaded. */
export const switchStep: StepKind = {
  ...routerStep,
  type: 'SWITCH',
  look: { ...routerStep.look, label: 'Switch' },
  offer: undefined,
}

export const ifStep: StepKind = {
  type: 'IF',
  name: 'Router',
  look: { ...routerStep.look, label: 'If' },
  card: { kind: 'routerNode' },
  branches: () => [
    { label: 'true', title: 'True' },
    { label: 'false', title: 'False' },
  ],
}
