/** Practice workspaces in tests, spoken to as the pages do. */
import { onTestFinished } from 'vitest'
import { WebSocket } from 'ws'

import { SAMPLE_PASSWORD } from './seed/people'
import { startPracticeWorkspace } from './server'
import type { PracticeOptions, PracticeWorkspace } from './server'
import type { Frame } from './world'

/** The tests look into answers whose members each resource decides. */
// oxlint-disable-next-line typescript/no-explicit-any
type Answer = any

export interface Person {
  token: string
  refreshToken: string
  userId: string
  companyId: string
}

/** One for this test alone. */
export async function startWorkspace(options: PracticeOptions = {}) {
  const practice = await startPracticeWorkspace({ agentPace: 0, ...options })
  onTestFinished(() => practice.close())
  return { ...practice, ...talkTo(practice) }
}

export function talkTo(practice: PracticeWorkspace) {
  /** The answer with its status; a body makes it a POST unless the method says otherwise. */
  async function call(path: string, person?: Partial<Person>, body?: object, method = body ? 'POST' : 'GET') {
    const response = await fetch(`${practice.url}${path}`, {
      method,
      headers: {
        'Content-Type': 'application/json',
        ...(person?.token ? { Authorization: `Bearer ${person.token}` } : {}),
        ...(person?.companyId ? { 'X-Orvel-Company-Id': person.companyId } : {}),
      },
      body: body && JSON.stringify(body),
    })
    const text = await response.text()
    const answer: Answer = text ? JSON.parse(text) : null
    return { status: response.status, body: answer }
  }

  /** Signs a sample account in, in the workspace of that name. */
  async function signIn(email: string, workspace = 'Northwind'): Promise<Person> {
    const { body } = await call('/api/auth/signin', {}, { email, password: SAMPLE_PASSWORD })
    const membership = body.workspaces.find(({ company }: Answer) => company.name === workspace)
    return {
      token: body.token,
      refreshToken: body.refresh_token,
      userId: body.user.id,
      companyId: membership?.company_id ?? '',
    }
  }

  /** An open socket; `next` gives the first frame of that type, one that came already included. */
  async function listen({ token, companyId }: Person) {
    const query = new URLSearchParams({ token, company_id: companyId })
    const socket = new WebSocket(`${practice.url.replace('http', 'ws')}/api/ws?${query}`)
    onTestFinished(() => socket.terminate())
    const frames: Frame[] = []
    const waiting = new Set<() => void>()
    socket.on('message', (data: Buffer) => {
      frames.push(JSON.parse(data.toString()))
      for (const look of waiting) look()
    })
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))

    return {
      socket,
      frames,
      send: (frame: Frame) => socket.send(JSON.stringify(frame)),
      next: (type: string, fits: (frame: Answer) => boolean = () => true) =>
        new Promise<Answer>((resolve) => {
          const look = () => {
            const found = frames.findIndex((frame) => frame.type === type && fits(frame))
            if (found < 0) return
            waiting.delete(look)
            resolve(frames.splice(0, found + 1).at(-1))
          }
          waiting.add(look)
          look()
        }),
    }
  }

  return { call, signIn, listen }
}
