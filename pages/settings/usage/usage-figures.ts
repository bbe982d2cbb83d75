/** How the figures of the workspace's consumption are ordered, scaled and written. */
import type { Sparse } from '@/core/endpoints/operation'
import type { UsageStats } from '@/core/endpoints/usage-logs'
import { numericValue } from '@/core/json-record'
import { lookUp } from '@/core/look-up'
import { fullNameInitials } from '@/ui/members'

export function formatTokenCount(tokens: number): string {
  // The larger unit is tried first: 1,234,567 becomes 1.2M, 1500 becomes 1.5K, and 999 is written
  // out.
  if (tokens >= 1_000_000) return `${(tokens / 1_000_000).toFixed(1)}M`
  if (tokens >= 1000) return `${(tokens / 1000).toFixed(1)}K`
  return tokens.toLocaleString()
}

/**
 * The zone must match the Z that usageDayLabel appends. In local time, midnight UTC would fall on
 * the day before for a viewer west of Greenwich.
 */
const dayFormat = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric', timeZone: 'UTC' })

/** The days are those of UTC, wherever the viewer is. */
export function usageDayLabel(date: string): string {
  const day = new Date(`${date}T00:00:00Z`)
  // Formatting an invalid date throws, so a text that is no date is shown as it came.
  return Number.isNaN(day.getTime()) ? date : dayFormat.format(day)
}

export const usageMemberInitials = (name = ''): string => fullNameInitials(name)

/** About four steps of a round size, from nothing up to the maximum. */
export function usageAxisTicks(maximum: number): number[] {
  // The logarithm below needs a number above zero.
  if (maximum <= 0) return [0]
  // For 700, a quarter is 175 and its power of ten 100. Of 100, 200, 500 and 1000 the first that
  // reaches 175 is 200, which gives 0, 200, 400 and 600. No tick exceeds the maximum, and the last
  // may stay below it. The factor 10 ensures that a size is found.
  const rough = maximum / 4
  const magnitude = 10 ** Math.floor(Math.log10(rough))
  const step = [1, 2, 5, 10].map((factor) => factor * magnitude).find((size) => size >= rough)!
  return Array.from({ length: Math.floor(maximum / step) + 1 }, (_, place) => place * step)
}

/**
 * The order of the keys is the order in which usageByTier lists the tiers.
 */
const MODEL_TIER_LABELS: Readonly<Record<string, { label: string; description: string }>> = {
  default: { label: 'Balanced', description: 'Standard balanced models' },
  instant: { label: 'Instant', description: 'Low-latency lightweight models' },
  thinking: { label: 'Thinking', description: 'Reasoning and analysis models' },
  other: { label: 'Other', description: 'Utility and background calls' },
}

export interface UsageShare {
  id: string
  name: string
  detail: string
  tokens: number
  /** In percent. */
  share: number
  /** Of a member. */
  initials?: string
}

/**
 * 50 of 200 gives 25. Without a total the share is 0, where a division would give NaN.
 */
const shareOf = (tokens: number, total: number): number => (total > 0 ? (tokens / total) * 100 : 0)

/** The known tiers first, then the others as they come. */
export function usageByTier(stats: UsageStats): UsageShare[] {
  // Each tier is expected once; of rows with the same model_type, the last count stands.
  const tokens = new Map(stats.by_model_type.map((tier) => [tier.model_type, tier.total_tokens]))
  const known = Object.keys(MODEL_TIER_LABELS)
  const tiers = [
    ...known.filter((tier) => tokens.has(tier)),
    ...[...tokens.keys()].filter((tier) => !known.includes(tier)),
  ]
  // The total is that of the tiers themselves, so their shares add up to 100 apart from rounding.
  // If nothing was used there are no rows at all, but a single tier without tokens keeps its row
  // beside others.
  const total = [...tokens.values()].reduce((sum, count) => sum + count, 0)
  if (total === 0) return []
  return tiers.map((tier) => {
    // A tier that is not in the table gets its own name with a capital: vision becomes Vision.
    const { label, description } = lookUp(MODEL_TIER_LABELS, tier) ?? {
      label: tier.charAt(0).toUpperCase() + tier.slice(1),
      description: 'Model usage',
    }
    const count = tokens.get(tier)!
    return { id: tier, name: label, detail: description, tokens: count, share: shareOf(count, total) }
  })
}

/** What belongs to nobody comes last, as one row. */
export function usageByMember({ by_user, overview }: UsageStats): UsageShare[] {
  // Shares are measured against the whole workspace and not against the sum of these rows.
  const total = overview.total_tokens
  // Returning an empty list drops a row without a user, which is then picked up below. Only the
  // first such row is used, so the service is expected to gather this usage in one.
  const members = by_user.flatMap(({ user_id, user_name, user_email, total_tokens: tokens }) =>
    user_id
      ? {
          id: user_id,
          name: user_name || user_email || 'Unknown',
          detail: user_email || '—',
          tokens,
          share: shareOf(tokens, total),
          initials: usageMemberInitials(user_name),
        }
      : [],
  )
  const internal = by_user.find(({ user_id }) => !user_id)
  if (!internal) return members
  const tokens = internal.total_tokens
  return [
    ...members,
    {
      id: '',
      name: 'Internal',
      detail: 'System and background usage',
      tokens,
      share: shareOf(tokens, total),
    },
  ]
}

const NO_TOKENS = { total_tokens: 0, tokens_in: 0, tokens_out: 0 }

/**
 * It provides the defaults, and its names also tell the function below which fields are counts.
 */
const NO_USAGE = { ...NO_TOKENS, request_count: 0 }

/**
 * Null fields are removed, so that the defaults spread before the row survive. With tokens_in null
 * and total_tokens written as the text 1200, only total_tokens remains, as a number. A count that
 * can't be read becomes 0; other fields pass unchanged.
 */
const told = <Row extends object>(row: Row | null | undefined) =>
  Object.fromEntries(
    Object.entries(row ?? {})
      .filter(([, value]) => value !== null)
      .map(([name, value]) => [name, Object.hasOwn(NO_USAGE, name) ? (numericValue(value) ?? 0) : value]),
  ) as Row

/** What a service leaves out or calls null counts as nothing. Some write large numbers as texts. */
export function soundUsage(answer: Sparse<UsageStats> | null): UsageStats {
  const counted = <Row extends object>(rows: readonly Row[] | null | undefined) =>
    (rows ?? []).map((row) => ({ ...NO_TOKENS, ...told(row) }))
  // Missing lists become empty ones, so the functions above can walk through them unchecked. A
  // tier whose model_type is null has lost that field by now and is counted as other.
  return {
    overview: { ...NO_USAGE, ...told(answer?.overview) },
    daily: counted(answer?.daily),
    by_user: counted(answer?.by_user),
    by_model_type: counted(answer?.by_model_type).map((tier) => ({
      ...tier,
      model_type: tier.model_type ?? 'other',
    })),
  }
}
