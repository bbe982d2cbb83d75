/*
 * Adds up token use for admins by day, person and model tier. Two sources yield the same kind of
 * entry: a computed history for the sample workspace and an estimate from the agents' stored
 * answers. `usageOf` joins both into one list, and the figures of the reply are sums over parts of
 * it. Entries hold written tokens only; the read ones are derived when totals are formed.
 */
import type { UsageStats } from '@/core/endpoints/usage-logs'

import { get } from '../http/call'
import type { CallContext } from '../http/call'
import { messagesOf } from '../talks/conversations'
import { accountOf, requireAdmin } from '../people/people'
import { stableId } from '../world'
import type { World } from '../world'

interface Consumption {
  date: string
  /** Written ones; the agent reads ten times as many. */
  tokens: number
  /**
   * Missing when no asking person is known; such use still counts in the totals.
   */
  userId?: string | undefined
  tier: string
}

const READ_PER_WRITTEN = 10
const DAY = 86_400_000

/**
 * Days are UTC dates such as `2024-03-09`, cut from the ISO form.
 */
const dayOf = (time: number): string => new Date(time).toISOString().slice(0, 10)

/** Counted from the agent's answers, at about four letters a token. */
function countedAnswers(world: World, companyId: string): Consumption[] {
  return [...world.conversations.values()]
    .filter((conversation) => conversation.company_id === companyId)
    .flatMap((conversation) => {
      // The full list is kept at hand because an answer names its question only by id; the person
      // charged is the sender of that question.
      const messages = messagesOf(world, conversation)
      return messages
        .filter(({ role }) => role === 'assistant')
        .map((answer) => ({
          date: answer.timestamp.slice(0, 10),
          tokens: Math.ceil(answer.content.length / 4),
          userId: messages.find(({ id }) => id === answer.in_reply_to)?.sender_user_id,
          tier: 'default',
        }))
    })
}

/** Who had agents at work on an ordinary day, how much in thousands, and on which models. */
const ORDINARY_DAY = [
  ['yara', 41, 'default'],
  ['mina', 28, 'thinking'],
  ['jonas', 19, 'default'],
  ['teo', 9, 'instant'],
  ['', 4, 'other'],
] as const

/** What the sample workspace consumed: less at weekends, a little more from week to week. */
function ordinaryDays(world: World, companyId: string, days: number): Consumption[] {
  if (companyId !== stableId('workspace northwind')) return []
  const now = world.now().getTime()
  // Steps back from now in whole days, so `back` 0 is today.
  return Array.from({ length: days }, (_, back) => now - back * DAY).flatMap((time, back) => {
    const weekday = new Date(time).getUTCDay()
    const isWeekend = weekday === 0 || weekday === 6
    // A weekday 20 days back gives 41 thousand as 41 × 1000 × 0.9 = 36,900, before the sine varies
    // it by a factor from 0.75 to 1.25. Today counts only for the share of the UTC day gone by,
    // half of it at noon. The sine depends on time and place in the list, not on chance.
    return ORDINARY_DAY.map(([person, thousands, tier], place) => ({
      date: dayOf(time),
      tokens: Math.round(
        thousands *
          (isWeekend ? 120 : 1000) *
          (back === 0 ? (now % DAY) / DAY : 1 - back / 200) *
          (0.75 + 0.5 * Math.abs(Math.sin(time / DAY + place))),
      ),
      userId: person ? stableId(`user ${person}`) : undefined,
      tier,
    }))
  })
}

/**
 * 100 written tokens make 1,000 read and 1,100 in total.
 */
const totals = (consumed: readonly Consumption[]) => {
  const tokens_out = consumed.reduce((sum, { tokens }) => sum + tokens, 0)
  const tokens_in = tokens_out * READ_PER_WRITTEN
  return { total_tokens: tokens_in + tokens_out, tokens_in, tokens_out }
}

const usageOf = (context: CallContext): UsageStats => {
  requireAdmin(context)
  const { world, companyId, query } = context
  // A missing, unreadable or zero value means 30 days; others are held between 1 and 365, so -5
  // gives 1 and 1000 gives 365.
  const days = Math.min(Math.max(Number(query.get('days')) || 30, 1), 365)
  const today = world.now().getTime()
  // Oldest first: for 3 days it runs from the day before yesterday to today.
  const dates = Array.from({ length: days }, (_, back) => dayOf(today - (days - 1 - back) * DAY))
  // The sample history is already made for this many days; the counted answers reach back without
  // limit and need the filter.
  const consumed = [
    ...ordinaryDays(world, companyId, days),
    ...countedAnswers(world, companyId).filter(({ date }) => dates.includes(date)),
  ]
  const tokensOf = (isMeant: (one: Consumption) => boolean) => totals(consumed.filter(isMeant))
  // Entries without a person share one undefined id, which becomes a single row holding only a
  // total.
  const userIds = [...new Set(consumed.map(({ userId }) => userId))]
  return {
    overview: { ...totals(consumed), request_count: Math.round(totals(consumed).tokens_out / 900) },
    daily: dates.map((date) => ({ date, ...tokensOf((one) => one.date === date) })),
    by_user: userIds
      .map((userId) => {
        const { total_tokens } = tokensOf((one) => one.userId === userId)
        if (!userId) return { total_tokens }
        const { name, email } = accountOf(world, userId)
        return { user_id: userId, user_name: name, user_email: email, total_tokens }
      })
      .sort((one, other) => other.total_tokens - one.total_tokens),
    by_model_type: [...new Set(consumed.map(({ tier }) => tier))].map((model_type) => ({
      model_type,
      total_tokens: tokensOf(({ tier }) => tier === model_type).total_tokens,
    })),
  }
}

export const usage = [get<UsageStats>('/usage/stats', usageOf)]
