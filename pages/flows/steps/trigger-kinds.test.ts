/*
 * Checks how stored trigger settings are put into words, what survives a change of trigger, and
 * when a trigger can be or is switched on. The cases call the functions directly with plain
 * settings, so they need neither a page nor a backend.
 */
import { describe, expect, it } from 'vitest'
import type { FlowTriggerConfig } from '@/core/flow-graph'
import {
  applyTriggerChoice,
  describeAppTrigger,
  describeTrigger,
  isDefaultTriggerName,
  isTriggerArmable,
  isTriggerArmed,
} from './trigger-kinds'

/**
 * An event with a connection and an input schema already set, so that a test can see whether they
 * are kept or dropped.
 */
const event = (provider: string, name: string): FlowTriggerConfig => ({
  type: 'integration',
  trigger_ref: { provider, name },
  connection_id: 'c1',
  input_schema: { old: true },
})

describe('a trigger', () => {
  // The old type `cron` reads as manual, while an unknown type keeps its own name in readable
  // form. Spaces around a cron expression are trimmed, and one of only spaces counts as not set.
  it.each<[config: object | undefined, title: string, subtitle: string]>([
    [undefined, 'Manual trigger', 'Run from the builder'],
    [{ type: 'cron' }, 'Manual trigger', 'Run from the builder'],
    [{ type: 'email_received' }, 'Email Received', 'This version can’t change it'],
    [{ type: 'webhook' }, 'Webhook', 'HTTP POST'],
    [
      { type: 'recurring', schedule: { cron: ' 0 9 * * 1-5 ' } },
      'On a schedule',
      '0 9 * * 1-5 · no timezone',
    ],
    [{ type: 'recurring', schedule: { cron: ' ' } }, 'On a schedule', 'Not set'],
    [event('github', 'issue_opened'), 'Issue Opened', 'github'],
    [{ type: 'integration' }, 'Integration event', 'Integration'],
  ])('%j is described', (config, title, subtitle) =>
    expect(describeTrigger(config)).toMatchObject({ title, subtitle }),
  )

  it.each([
    [{ type: 'integration', trigger_ref: { provider: 'mail', name: 'message_in' } }, 'Mail · New message'],
    [{ type: 'integration', trigger_ref: { provider: 'mail' } }, 'Mail · No event picked'],
    [{ type: 'integration', trigger_ref: { provider: 'git', name: 'issue_opened' } }, 'git · Issue Opened'],
    [{ type: 'recurring' }, 'On a schedule'],
    [{}, 'Manual trigger'],
  ])('%j reads %s in the list of flows', (config, line) => {
    // Only `mail` is connected, so `git` falls back to its bare provider id and to an event name
    // made from `issue_opened`.
    const apps = [
      { provider: 'mail', provider_label: ' Mail ', triggers: [{ id: 'message_in', name: 'New message' }] },
    ]
    expect(describeAppTrigger(config, apps).line).toBe(line)
  })

  // Case and outer spaces don't count: ` Manual Trigger ` is still the stock name.
  it('keeps a name of its own', () =>
    expect([' Manual Trigger ', '', 'Nightly import'].map(isDefaultTriggerName)).toEqual([true, true, false]))

  it('keeps what fits its new kind', () => {
    const manual: FlowTriggerConfig = { type: 'manual', input_schema: { a: 1 } }
    // An input schema that doesn't come from an event is kept.
    expect(applyTriggerChoice(manual, { kind: 'webhook' }).config).toMatchObject({
      type: 'webhook',
      input_schema: { a: 1 },
    })
    // The members must be there with the value undefined, since that is what tells
    // `updateNodeConfig` to remove them.
    expect(applyTriggerChoice(event('github', 'push'), { kind: 'webhook' }).config).toMatchObject({
      input_schema: undefined,
      trigger_ref: undefined,
      connection_id: undefined,
    })
    // The schedule is cleared first and then set by the settings of the new kind, which begin with
    // an empty record.
    expect(applyTriggerChoice(manual, { kind: 'recurring' })).toMatchObject({
      name: 'On a schedule',
      config: { schedule: {} },
    })
  })

  // A connection that was picked wins. Without one, `c1` stays only while the app is the same, and
  // another app starts with null.
  it.each([
    ['github', undefined, 'c1'],
    ['github', 'c2', 'c2'],
    ['mail', undefined, null],
  ])('of %s, picked with the connection %s, uses %s', (provider, connectionId, connection_id) => {
    const choice = { kind: 'integration' as const, provider, name: 'new_one', connectionId }
    const { name, config } = applyTriggerChoice(event('github', 'push'), choice)
    expect(name).toBe('New One')
    expect(config).toMatchObject({ connection_id, trigger_ref: { provider, name: 'new_one' }, filters: {} })
  })

  it('can be switched on when there is something to switch', () => {
    expect(
      [{ type: 'webhook' }, event('github', 'push'), event('github', ''), { type: 'recurring' }].map((cfg) =>
        isTriggerArmable(cfg),
      ),
    ).toEqual([true, true, false, false])
    // An event has a switch of its own, so a running schedule doesn't make it armed. A recurring
    // trigger has none and follows `scheduled`.
    expect(isTriggerArmed({ cfg: event('github', 'push'), scheduled: true })).toBe(false)
    expect(isTriggerArmed({ cfg: { type: 'recurring' }, scheduled: true })).toBe(true)
  })
})
