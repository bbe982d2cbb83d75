/*
 * Describes the router and the two older kinds, SWITCH and IF, which are rewritten into it. A
 * router has a value and a list of cases, and the name of a case is also the label of its edge.
 * Branches, check and rewriting therefore all go by name: a case and its edge must be renamed
 * together, or the edge leads from no case. For IF this means that the node and its edge labels
 * are renewed in step.
 */
import { GitBranch } from 'lucide-react'
import type { FlowNode } from '@/core/flow-graph'
import { isFilledText, isRecord, type JsonRecord, textValue } from '@/core/json-record'
import { type CheckedStep, type FlowBranch, isBlank, type StepKind } from '../step-kind'

/**
 * Added after the named cases by routerBranches, whatever the config holds.
 */
export const OTHERWISE: FlowBranch = { label: 'default', title: 'Otherwise' }

/** As they are stored: a graph of any age may hold anything there. */
export const routerCases = ({ cases }: JsonRecord): readonly JsonRecord[] =>
  Array.isArray(cases) ? cases.map((one: unknown) => (isRecord(one) ? one : {})) : []

/**
 * Cases A, one without a name, and B give A, B and "default". With no name at all, "Branch 1"
 * stands in, so there is one branch to connect besides "default".
 */
function routerBranches(config: JsonRecord): FlowBranch[] {
  const names = routerCases(config)
    .map(({ name }) => name)
    .filter(isFilledText)
  return [...(names.length ? names : ['Branch 1']).map((name) => ({ label: name, title: name })), OTHERWISE]
}

function checkRouter({ config, hasBranch }: CheckedStep): string[] {
  // Unnamed cases stay in this list as undefined; the check below needs them to notice that a name
  // is missing.
  const names = routerCases(config).map(({ name }) => textValue(name))
  // No cases gives the first text; A and an unnamed one give the second.
  const unnamed = names.length === 0 ? 'Add at least one named branch' : 'Every branch needs a name'
  return [
    ...(isBlank(config.value) ? ['Router value is required — set the expression to match on'] : []),
    ...(names.length && names.every(Boolean) ? [] : [unnamed]),
    ...names
      .filter((name) => name !== undefined && !hasBranch(name))
      .map((name) => `Branch "${name}" is empty — add at least one step (Otherwise may stay empty)`),
  ]
}

/** A case without a name gets one, so that an edge can name it. */
const soundRouterConfig = (config: JsonRecord) => ({
  value: typeof config.value === 'string' ? config.value : '',
  cases: routerCases(config).map(({ name, operator, operand }) => ({
    name: isFilledText(name) ? name : 'Branch',
    operator: operator ?? '==',
    operand: typeof operand === 'string' ? operand : '',
  })),
})

/**
 * The operand starts as an empty text, to be filled in by the user.
 */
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
  // Unlike `branches`, keeps a place for a case without a name: A and an unnamed one give "A" and
  // "", so the positions still match those of the cases.
  namedBranches: (config) => routerCases(config).map(({ name }) => (typeof name === 'string' ? name : '')),
  sound: soundRouterConfig,
  check: checkRouter,
}

/** Its name was that of its kind, unless somebody had given it one. */
const asRouter = (node: FlowNode, oldName: string, config: FlowNode['config']): FlowNode => ({
  ...node,
  type: routerStep.type,
  name: node.name === oldName ? routerStep.name : node.name,
  config,
})

/** Two kinds of the past. A graph that holds them is rewritten when it is loaded. */
export const switchStep: StepKind = {
  ...routerStep,
  type: 'SWITCH',
  look: { ...routerStep.look, label: 'Switch' },
  offer: undefined,
  sound: undefined,
  renewed: {
    // Value and cases are carried over as stored, so the edge labels can stay as they are and no
    // `label` is needed.
    node: (node) =>
      asRouter(node, 'Switch', { value: node.config?.value ?? '', cases: node.config?.cases ?? [] }),
  },
}

export const ifStep: StepKind = {
  type: 'IF',
  name: 'Router',
  look: { ...routerStep.look, label: 'If' },
  card: { kind: 'routerNode' },
  // The labels that edges of this kind have before the rewriting.
  branches: () => [
    { label: 'true', title: 'True' },
    { label: 'false', title: 'False' },
  ],
  renewed: {
    // The condition turns into one case: left becomes the value, operator and right go into
    // "Branch 1". A missing operator becomes "==". The false side needs no case, as "default"
    // takes it.
    node(node) {
      const { left, operator, right } = isRecord(node.config?.condition) ? node.config.condition : {}
      const whenTrue = { name: 'Branch 1', operator: operator || '==', operand: right ?? '' }
      return asRouter(node, 'If', { value: left ?? '', cases: [whenTrue] })
    },
    // Has to match the node above: "true" becomes the name given to its one case, "false" or no
    // label becomes "default". Other labels are kept.
    label(label) {
      if (label === 'true') return 'Branch 1'
      return !label || label === 'false' ? OTHERWISE.label : label
    },
  },
}
