import type { UsageStats } from '@/core/endpoints/usage-logs'

import { get } from '../call'
import type { CallContext } from '../call'
import { messagesOf } from '../conversations'
import { accountOf, requireCompany } from '../people'

/** Counted from the agent's answers: about four letters a token, and ten tokens read for each one written. */
function countedAnswers(context: CallContext) {
  const { world } = context
  const companyId = requireCompany(context)
  return [...world.conversations.values()]
    .filter((conversation) => conversation.company_id === companyId)
    .flatMap((conversation) => {
      const messages = messagesOf(world, conversation)
      return messages
        .filter(({ role }) => role === 'assistant')
        .map((answer) => ({
          date: answer.timestamp.slice(0, 10),
          tokens: Math.ceil(answer.content.length / 4),
          userId: messages.find(({ id }) => id === answer.in_reply_to)?.sender_user_id,
        }))
    })
}

const READ_PER_WRITTEN = 10

const totals = (answers: { tokens: number }[]) => {
  const tokens_out = answers.reduce((sum, { tokens }) => sum + tokens, 0)
  const tokens_in = tokens_out * READ_PER_WRITTEN
  return { total_tokens: tokens_in + tokens_out, tokens_in, tokens_out }
}

export const usage = [
  get<UsageStats>('/usage/stats', (context) => {
    const { world, query } = context
    const days = Math.min(Math.max(Number(query.get('days')) || 30, 1), 365)
    const today = world.now().getTime()
    const dates = Array.from({ length: days }, (_, back) =>
      new Date(today - (days - 1 - back) * 86_400_000).toISOString().slice(0, 10),
    )
    const answers = countedAnswers(context).filter(({ date }) => dates.includes(date))
    const userIds = [...new Set(answers.map(({ userId }) => userId))]
    return {
      overview: { ...totals(answers), request_count: answers.length },
      daily: dates.map((date) => ({ date, ...totals(answers.filter((one) => one.date === date)) })),
      by_user: userIds.map((userId) => {
        const { total_tokens } = totals(answers.filter((one) => one.userId === userId))
        if (!userId) return { total_tokens }
        const { name, email } = accountOf(world, userId)
        return { user_id: userId, user_name: name, user_email: email, total_tokens }
      }),
      by_model_type: [{ model_type: 'default', total_tokens: totals(answers).total_tokens }],
    }
  }),
]
