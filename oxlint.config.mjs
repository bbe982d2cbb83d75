/*
 * Builds the lint rules that keep imports pointing downward. Ordered lists of subsystems and rooms
 * become patterns, and each override refuses, for the folders it matches, the module names that
 * stand above them. The order of a list is itself the rule: moving a name changes who may import
 * whom. Where several overrides match a file, the last one's import rule replaces the others, so
 * the narrower folders come after the wider ones and repeat what must still hold.
 */
import { defineConfig } from 'oxlint'

/** Subsystems that are made of others, the topmost first: none imports one that stands before it. */
const upperFeatures = [
  'conversations',
  'projects',
  'flows',
  'canvas',
  'schedules',
  'notifications',
  'settings',
  'jam',
  'chat',
]
/**
 * The names added here are the lower features: they are refused the upper ones but may import one
 * another. The bars make it a regex alternation; for the file glob they are turned into commas.
 */
const features = `${upperFeatures.join('|')}|files|auth|browser|integrations|skills`

/** Refuses imports by the module's name, whether it is written with an alias or as a relative path. */
const refuse = (regex, message, ...others) => ({
  'no-restricted-imports': ['error', { patterns: [{ regex, message }, ...others] }],
})

/** The rooms of `pages/chat/`, the topmost first: each leans on those behind it, and none leans back. */
const chatRooms = [
  'conversation',
  'timeline',
  'forwarding',
  'messages',
  'cards',
  'activity',
  'composer',
  'mentions',
  'markup',
  'media',
  'place',
]
/** The rooms of `pages/flows/`, in the same order. */
const flowRooms = [
  'page',
  'ai-builder',
  'list',
  'diagram',
  'picker',
  'runs',
  'panels',
  'triggers',
  'inputs',
  'builder',
  'variables',
  'steps',
  'graph',
]
/**
 * Chat comes last in the list, so these are the eight features above it. The chat rooms have to
 * name them again, because their override replaces the one for the whole of pages/chat/.
 */
const aboveChat = upperFeatures.filter((feature) => feature !== 'chat')

/** Refuses what stands above a room of a subsystem. */
const aboveRoom = (feature, rooms, place) =>
  rooms.slice(0, place).map((above) => ({
    regex: `^(@/${feature}|(\\.\\./)*\\.\\.)/${above}/`,
    message: `${feature}/${rooms[place]}/ stands below ${feature}/${above}/.`,
  }))

const coreLibrary = {
  regex: '^(@effect|effect)(/|$)',
  message:
    'Only the client core is built on effect: use its stores, queries and hooks, and core/json-record.ts for checks.',
}

/** The folders of `pages/`, whether they are named with the alias or as a relative path. */
const pages = (folders) => `^@practice/|^(@|(\\.\\./)*\\.\\.)/(${folders})(/|$)`

/**
 * Topmost first, but here a room's own name is refused too, as the slice runs to place + 1. For
 * "steps" that refuses "../rows/" and "../steps/", while "../message/" passes; files directly in
 * the engine folder and anything further up by a relative path are refused as well.
 */
const engineRooms = ['rows', 'steps', 'message']
/**
 * Files directly in the engine folder may use no "../" path at all, so they reach the client core
 * by its alias.
 */
const engineMessage =
  'The engine loads the client core and what stands below in its own folder; the rest reaches it as callbacks.'
/**
 * The same names that the client core is refused. The pattern catches both "@/ui/button" and
 * "../../ui/button", but not "./ui/button", which stays in the importer's own folder.
 */
const notCore = pages(`ui|workspace|${features}|shell|routes|main`)

/**
 * Serves the upper features and the flow rooms. "projects", second in the list, is refused
 * "conversations" along with the shell, the routes and main, and may import "flows" and what
 * follows.
 */
const layoutMessage =
  'The layout imports features, not they the layout: what they need of it is in pages/workspace/.'

/** Imports run downward: host and runtime know no page, core knows no screen, the kit knows no feature. */
const layers = [
  {
    files: ['host/**'],
    rules: refuse('^@/|^@practice/|/(pages|practice)/|^electron$', 'The host knows no page and no stand-in.'),
  },
  ...['*.ts', 'chromium/*.ts', 'chromium/guests/**'].map((files, depth) => ({
    files: [`host/runtime/${files}`],
    rules: refuse(
      `^@|^(\\.\\./){${depth + 1},}|^electron$`,
      'The runtime layer stands below the host and imports nothing of it.',
    ),
  })),
  { files: ['host/runtime/electron*.ts'], rules: { 'no-restricted-imports': 'off' } },
  {
    files: ['pages/core/**'],
    rules: refuse(pages(`ui|workspace|${features}|shell|routes|main`), 'The client core knows no screen.'),
  },
  {
    files: ['pages/ui/**'],
    rules: refuse(
      pages(`workspace|${features}|shell|routes|main`),
      'The interface kit knows no feature.',
      coreLibrary,
    ),
  },
  {
    files: ['pages/workspace/**'],
    rules: refuse(
      pages(`${features}|shell|routes|main`),
      'What every page needs of the workspace knows none of them.',
      coreLibrary,
    ),
  },
  {
    files: [`pages/{${features.replaceAll('|', ',')}}/**`],
    rules: refuse(
      pages(`${upperFeatures.join('|')}|shell|routes|main`),
      'What conversations and pages are made of knows none of them.',
      coreLibrary,
    ),
  },
  ...upperFeatures.map((feature, place) => ({
    files: [`pages/${feature}/**`],
    rules: refuse(
      pages([...upperFeatures.slice(0, place), 'shell', 'routes', 'main'].join('|')),
      layoutMessage,
      coreLibrary,
    ),
  })),
  ...chatRooms.map((room, place) => ({
    files: [`pages/chat/${room}/**`],
    rules: refuse(
      pages([...aboveChat, 'shell', 'routes', 'main'].join('|')),
      'What conversations are made of knows none of the pages that use it.',
      coreLibrary,
      ...aboveRoom('chat', chatRooms, place),
    ),
  })),
  ...flowRooms.map((room, place) => ({
    files: [`pages/flows/${room}/**`],
    rules: refuse(
      pages('conversations|projects|shell|routes|main'),
      layoutMessage,
      coreLibrary,
      ...aboveRoom('flows', flowRooms, place),
    ),
  })),
  {
    files: ['pages/chat/engine/*'],
    rules: refuse(`${notCore}|^\\.\\./`, engineMessage, coreLibrary),
  },
  ...engineRooms.map((room, place) => ({
    files: [`pages/chat/engine/${room}/**`],
    rules: refuse(
      `${notCore}|^\\.\\./([^/]+$|\\.\\.(/|$)|(${engineRooms.slice(0, place + 1).join('|')})/)`,
      engineMessage,
      coreLibrary,
    ),
  })),
  {
    files: ['pages/shell/**'],
    rules: refuse(pages('routes|main'), 'The route table is the roof: nothing imports it.', coreLibrary),
  },
  { files: ['pages/routes/**', 'pages/main.tsx'], rules: refuse(coreLibrary.regex, coreLibrary.message) },
]

/**
 * The layers judge an import by its name alone; the cycle rule covers what they leave open, such
 * as two lower features that import each other. The rule on floating promises needs the type-aware
 * option, and a promise that is deliberately not awaited is marked with void.
 */
export default defineConfig({
  plugins: ['typescript', 'import', 'react', 'jsx-a11y', 'unicorn', 'oxc', 'vitest'],
  categories: { correctness: 'error', suspicious: 'error' },
  options: { typeAware: true },
  rules: {
    'import/no-cycle': 'error',
    'no-empty': 'error',
    'typescript/no-floating-promises': 'error',
    'typescript/no-explicit-any': 'error',
    'typescript/consistent-type-imports': 'error',
    'react/exhaustive-deps': 'error',
    'react/react-in-jsx-scope': 'off',
    'import/no-unassigned-import': 'off',
    'no-shadow': 'off',
    'no-await-in-loop': 'off',
    'no-underscore-dangle': 'off',
    'unicorn/no-array-sort': 'off',
    'unicorn/consistent-function-scoping': 'off',
    'typescript/no-unsafe-type-assertion': 'off',
    'typescript/no-unnecessary-type-parameters': 'off',
    'vitest/require-mock-type-parameters': 'off',
  },
  overrides: layers,
  ignorePatterns: ['dist', 'build'],
})
