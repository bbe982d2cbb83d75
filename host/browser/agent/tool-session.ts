import { setTimeout as wait } from 'node:timers/promises'

import type { BrowserAgentContext, OperationResult } from '../../bridge'
import type { AgentTarget } from '../agent-automation'
import type { BrowserManager } from '../browser-manager'
import { str } from './arguments'
import { type McpToolResult, okText, type ToolArguments } from './answers'

type TabRef = Pick<AgentTarget, 'profileId' | 'tabId'>

export interface TabPageState {
  url: string
  title: string
  isLoading: boolean
}

/** What the tools share for one account: the browser, and the tab that a call means when it names none. */
export class ToolSession {
  /** The account is signed out. */
  isOver = false
  /** Ids are kept as given: one that names nothing any more falls back to the active tab. */
  context: BrowserAgentContext = {}

  constructor(
    readonly browser: BrowserManager,
    private readonly account?: string | undefined,
  ) {}

  ensureProfile(): OperationResult<{ profileId: string }> {
    return this.browser.profiles.ensureDefaultProfile(this.account)
  }

  resolveDefaultProfileId(args: ToolArguments): string | null {
    const id = str(args.profileId) ?? this.context.defaultProfileId
    if (id && id.toLowerCase() !== 'default') {
      const known = this.browser.profiles.resolveProfileId(id, this.account)
      if (known) return known
    }
    const profile = this.ensureProfile()
    return profile.success ? profile.profileId : null
  }

  tabId(args: ToolArguments): string | null {
    return str(args.tabId) ?? (this.context.defaultTabId || null)
  }

  /** Shows the browser to the user as well. */
  resolveTarget(args: ToolArguments): AgentTarget {
    return succeed(
      this.browser.agent.resolveAgentTarget(this.resolveDefaultProfileId(args), this.tabId(args)),
    )
  }

  /** Nothing when the tab has gone: its fields are then missing from the answer. */
  pageState({ profileId, tabId }: TabRef): Partial<TabPageState> {
    const state = this.browser.tabs.getTabPageState(profileId, tabId)
    return state.success ? { url: state.url, title: state.title, isLoading: state.isLoading } : {}
  }

  /** What a tool has done on a tab, with what the tab shows then. */
  done(target: AgentTarget, fields: object): McpToolResult {
    return okText({ success: true, ...fields, tabId: target.tabId, ...this.pageState(target) })
  }

  /** Of a page script that tells whether it has worked. */
  async run<Outcome extends { ok: boolean; error?: string }>(
    target: { profileId: string | null; tabId: string | null },
    script: string,
    otherwise: string,
  ): Promise<Outcome & { ok: true }> {
    const outcome = await this.evaluate<Outcome | null>(target, script)
    if (!outcome?.ok) throw new Error(outcome?.error || otherwise)
    return outcome as Outcome & { ok: true }
  }

  /** The value of a page script. */
  async evaluate<Value>(
    { profileId, tabId }: { profileId: string | null; tabId: string | null },
    script: string,
  ): Promise<Value> {
    return succeed(await this.browser.agent.evaluateInTab(profileId, tabId, script)).result as Value
  }
}

/** What an operation of the browser yields; its failure is the tool's own, word for word. */
export function succeed<Fields>(outcome: OperationResult<Fields>): { success: true } & Fields {
  if (outcome.success) return outcome
  throw new Error(outcome.error)
}

export const sleep = (milliseconds: number): Promise<void> => wait(milliseconds)
