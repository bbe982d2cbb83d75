/** A page of the workspace "W" for tests: its account is "me", its socket says what the test wants. */
import { act, renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { MemoryRouter, Outlet, Route, Routes, useLocation } from 'react-router'
import { vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '@/core/accounts/auth-provider'
import { authState } from '@/core/accounts/auth-state'
import { storeAccountSession } from '@/core/accounts/sessions'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { queryClient } from '@/core/query/query-cache'
import { queryKeys } from '@/core/query/query-keys'
import { socketRegistry } from '@/core/realtime/realtime-socket'
import { WebSocketProvider } from '@/core/realtime/web-socket-provider'
import type { AgentThread, CurrentUser, DmConversation, Project, Topic } from '@/core/records'
import { TooltipProvider } from '@/ui/tooltip'
import type { DashboardOutletContext } from './outlet-context'

export const thread = (id: string, fields: Partial<AgentThread> = {}): AgentThread =>
  ({ id, title: id, project_id: 'P', session_id: `${id}-session`, ...fields }) as AgentThread

interface InShellProps {
  shell: Partial<DashboardOutletContext>
  children: ReactNode
}

/** Hands a page what it asks of the shell (`useDashboardOutletContext`); a router stands around it. */
export const InShell = ({ shell, children }: InShellProps) => (
  <Routes>
    <Route element={<Outlet context={shell} />}>
      <Route path="*" element={children} />
    </Route>
  </Routes>
)

interface PageOptions {
  path?: string | undefined
  projects?: Partial<Project>[]
  topics?: Partial<Topic>[]
  dms?: Partial<DmConversation>[]
  /** What is known of the signed-in user beside the id. */
  me?: Partial<CurrentUser>
  /** Shown beside what the hook does. */
  screen?: ReactNode
}

export function showPage<Result>(
  hook: () => Result,
  { path = '/', projects = [], topics = [], dms = [], me = {}, screen }: PageOptions = {},
) {
  const account = {
    activeWorkspaceId: 'W',
    isSwitchingWorkspace: false,
    dbUser: { id: 'me', ...me } as CurrentUser,
  }
  authState.setState(account)
  queryClient.setQueryData(queryKeys.projects.all('W'), projects as Project[])
  queryClient.setQueryData(queryKeys.discuss.topics('W'), topics as Topic[])
  queryClient.setQueryData(queryKeys.discuss.dms('W'), dms as DmConversation[])
  const wrapper = ({ children }: { children: ReactNode }) => (
    <MemoryRouter initialEntries={[path]}>
      <AtomRegistryProvider>
        <AuthContext value={account as AuthContextValue}>
          <WebSocketProvider>
            {children}
            <TooltipProvider>{screen}</TooltipProvider>
          </WebSocketProvider>
        </AuthContext>
      </AtomRegistryProvider>
    </MemoryRouter>
  )
  const { result, rerender, unmount } = renderHook(() => ({ value: hook(), path: useLocation().pathname }), {
    wrapper,
  })
  return { value: () => result.current.value, path: () => result.current.path, rerender, unmount }
}

/** What the page that shows has of the projects is a failure to read them. */
export const loseProjects = () =>
  act(async () => {
    const queryKey = queryKeys.projects.all('W')
    queryClient.removeQueries({ queryKey })
    const queryFn = () => Promise.reject<Project[]>(new Error('Away'))
    await Promise.allSettled([queryClient.fetchQuery({ queryKey, queryFn })])
  })

export const topicIds = () => queryClient.getQueryData(queryKeys.discuss.topics('W'))!.map(({ id }) => id)

const receive = (channel: string) => (type: string, fields: object) =>
  act(() => socketRegistry.handleMessage(JSON.stringify({ type, channel, company_id: 'W', ...fields })))

/** What the workspace tells everybody, and what it tells the user alone. */
export const company = receive('company')
export const user = receive('user')

/** A connection, with the frames that the page sends on it. */
export function connect() {
  const sent: Record<string, unknown>[] = []
  const socket = { readyState: 1, send: (text: string) => void sent.push(JSON.parse(text)) } as never
  act(() => socketRegistry.attach(socket, 'W'))
  return { sent, lose: () => act(() => socketRegistry.detach(socket)) }
}

/** What the other windows were last told to read anew. */
export const toldWindows = () => localStorage.getItem('orvel:outdated')

type Answer = object | string | null

/**
 * Signs "me" in to a backend that answers as the test says, and with an empty list where it says nothing. Tells what
 * the page has sent, as "POST /keys {…}".
 */
export function playBackend(answers: Record<string, Answer | (() => Answer | Promise<Answer>)> = {}) {
  const sent: string[] = []
  const answerTo = async (url: string, init: RequestInit = {}) => {
    const call = `${init.method ?? 'GET'} ${url.slice(url.indexOf('/api') + '/api'.length)}`
    sent.push(typeof init.body === 'string' ? `${call} ${init.body}` : call)
    const given = answers[call] ?? []
    const answer = typeof given === 'function' ? await (given as () => Answer | Promise<Answer>)() : given
    return answer instanceof Response ? answer : Response.json(answer)
  }
  vi.stubGlobal('fetch', answerTo)
  storeAccountSession({ token: 'mine', expiresAt: 0, user: { sub: 'me', email: 'me@x.example', name: 'Me' } })
  return {
    sent,
    /** Without what was only read. */
    written: () => sent.filter((call) => !call.startsWith('GET ')),
  }
}

export const refuse = (status: number, body: object) => () => Response.json(body, { status })

/** What a gateway answers while the service behind it is away. */
export const gatewayPage = () => new Response('<html><title>502 Bad Gateway', { status: 502 })
