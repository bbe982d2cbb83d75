import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { listCheckpointSessionIds } from './agent-checkpoints'

test('each readable checkpoint names its session', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvel-checkpoints-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const files = {
    '1.json': '{"session_id":" s1 ","tool_call_id":"t1","kind":"ask"}',
    '2.json': '{"session_id":"s1"}',
    '3.json': '{"session_id":"s2"',
    '4.json': '{"session_id":"  "}',
    '5.json': 'null',
    '6.JSON': '{"session_id":"s3"}',
    '7.json.tmp': '{"session_id":"s4"}',
  }
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  mkdirSync(join(folder, '8.json'))
  expect(listCheckpointSessionIds(folder)).toEqual(['s1', 's1'])
  expect(listCheckpointSessionIds(join(folder, 'missing'))).toEqual([])
})
