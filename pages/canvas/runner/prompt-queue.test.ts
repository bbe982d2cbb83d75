/*
 * Checks the order and the limits of a canvas's questions, first with the queue alone and then
 * with limitRefusals around it.
 */
import { expect, it, vi } from 'vitest'
import { createPromptQueue, limitRefusals } from './prompt-queue'

it('shows one question at a time, and refuses the sixth until one is answered', async () => {
  const ask = createPromptQueue()
  const shown: ((answer: number | Error) => void)[] = []
  const prompt = () =>
    new Promise<number>((resolve, reject) => {
      shown.push((answer) => (answer instanceof Error ? reject(answer) : resolve(answer)))
    })
  const answers = Array.from({ length: 5 }, () => ask(prompt))
  const refused = 'Too many prompts are waiting for an answer'
  await expect(ask(prompt)).rejects.toThrow(refused)
  expect(shown).toHaveLength(1)

  shown[0]!(new Error('Closed'))
  await expect(answers[0]).rejects.toThrow('Closed')
  await vi.waitFor(() => expect(shown).toHaveLength(2))
  // The rejected first prompt has given its place back, so this one is the fifth of five and the
  // next is refused again.
  const another = ask(prompt)
  await expect(ask(prompt)).rejects.toThrow(refused)
  for (let place = 1; place < 6; place++) {
    await vi.waitFor(() => expect(shown).toHaveLength(place + 1))
    shown[place]!(place)
  }
  expect(await Promise.all([...answers.slice(1), another])).toEqual([1, 2, 3, 4, 5])
})

it('asks no more once six questions were refused in half a minute', async () => {
  const onTooMany = vi.fn()
  const ask = limitRefusals(createPromptQueue(), onTooMany)
  // An object with always: false is an answer, not a refusal, so only five of these six count and
  // the limit still holds.
  for (const answer of [false, null, { always: false }, false, null, false]) {
    expect(await ask(async () => answer)).toBe(answer)
  }
  expect(onTooMany).not.toHaveBeenCalled()
  const next = vi.fn()
  const last = ask(async () => false)
  // Asked while the sixth refusal is still pending, so it gets into the queue and is turned down
  // only when its turn comes, before next is called.
  await expect(ask(next)).rejects.toThrow('Too many questions were refused')
  expect(await last).toBe(false)
  expect(onTooMany).toHaveBeenCalledOnce()
  expect(next).not.toHaveBeenCalled()
})
