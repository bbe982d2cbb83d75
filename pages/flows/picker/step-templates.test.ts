/*
 * Checks the step templates through three promises: the order in which they are offered, the
 * independence of the steps they build, and the search by name. One made-up app supplies the
 * actions, and the built-in steps come from the real list, so adding or reordering those means
 * changing the expected keys.
 */
import { expect, it } from 'vitest'
import { builtinStepTemplates, findSteps, integrationStepGroups } from './step-templates'

/**
 * The blank `provider_label` tests the fallback to `provider`, and the two spellings of the action
 * names test how labels are made readable.
 */
const mail = {
  provider: 'mail',
  provider_label: ' ',
  connection_id: 'c1',
  actions: [{ name: 'send_message', opaque: false }, { name: 'searchWeb' }],
}

it('offers what connected apps can do before the steps of its own', () => {
  expect(builtinStepTemplates([mail]).map(({ key }) => key)).toEqual([
    'app:mail:send_message',
    'app:mail:searchWeb',
    ...[
      'ai',
      'router',
      'http',
      'websearch',
      'webfetch',
      'delay',
      'sub_flow',
      'loop',
      'store',
      'code',
      'message',
    ].map((id) => `tool:${id}`),
  ])
  // An app without an `actions` list still gets a group, so that its reason can be shown.
  expect(integrationStepGroups([mail, { provider: 'x', unavailable: 'Signed out' }])).toMatchObject([
    { label: 'mail' },
    { label: 'x', actions: [], unavailable: 'Signed out' },
  ])
})

it('makes an independent step each time', () => {
  const [send] = builtinStepTemplates([mail])
  const schema = { type: 'object', properties: {} }
  // `opaque: false` and the absent description leave no keys behind in what is built.
  const action_ref = { provider: 'mail', name: 'send_message' }
  expect(send!.build()).toEqual({
    type: 'ACTION',
    name: 'Send Message',
    config: { action_ref, input: {}, connection_id: 'c1' },
    actionSchema: { action_ref, input_schema: schema, output_schema: schema },
  })
  for (const { build } of builtinStepTemplates([mail])) {
    const first = build()
    // Changing the first step must not reach the second; a shared config object would carry
    // `changed` over.
    first.config.changed = true
    expect(build().config).not.toHaveProperty('changed')
  }
})

it('finds steps by their names, each once', () => {
  // The same app twice gives every action a duplicate key.
  const templates = builtinStepTemplates([mail, mail])
  expect(findSteps(templates, ' WEB ').map(({ label }) => label)).toEqual([
    'Search Web',
    'Web Search',
    'Web Fetch',
  ])
  // The app's name isn't searched, only the labels of the steps.
  expect(findSteps(templates, 'mail')).toEqual([])
})
