/** Links of the sample workspace that lead people in who have no account. */
import type { PracticeWorkspace } from '@practice/workspace/server'
import { talkTo } from '@practice/workspace/testing'

/** A canvas that anybody may look at. */
export async function shareCanvas(practice: PracticeWorkspace): Promise<string> {
  const { call, signIn } = talkTo(practice)
  const yara = await signIn(practice.sampleAccounts[0]!.email)
  const { artifacts } = (await call('/api/canvases', yara)).body
  const path = `/api/canvases/${artifacts.find(({ name }: { name: string }) => name === 'Packing list').id}`
  const { manifest_hash } = (await call(path, yara)).body.version
  await call(`${path}/grant`, yara, { manifest_hash })
  const expires_at = new Date(Date.now() + 3_600_000).toISOString()
  const { url } = (await call(`${path}/shares`, yara, { expires_at })).body
  return new URL(url).pathname
}

/** A call that has begun. */
export async function openCall(practice: PracticeWorkspace): Promise<string> {
  const { call, signIn } = talkTo(practice)
  const yara = await signIn(practice.sampleAccounts[0]!.email)
  const [topic] = (await call('/api/topics', yara)).body
  const { jam } = (await call(`/api/topics/${topic.id}/jam`, yara, {})).body
  return `/j/${jam.join_token}`
}
