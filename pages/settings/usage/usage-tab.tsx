/** How many tokens of AI models the workspace has consumed: when, for whom and on which models. */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { type UsageStats, usageApi } from '@/core/endpoints/usage-logs'
import { messageOf } from '@/core/message-of'
import { queryKeys } from '@/core/query/query-keys'
import { useLastAnswer } from '@/core/query/use-last-answer'
import { avatarLook } from '@/core/theme/avatar-color'
import { Button } from '@/ui/button'
import { LoadedList } from '@/ui/loaded-list'
import { Select, SelectItems } from '@/ui/select'
import {
  SettingsCard,
  SettingsSection,
  SettingsSectionStack,
  SettingsStatGrid,
  SettingsStatTile,
  SettingsTable,
} from '@/ui/settings-rows'
import { FailureNote } from '@/ui/states'
import { GrowingRows } from '../growing-rows'
import { SettingsHeaderActions } from '../header-actions'
import { LoadingTab } from '../tab-states'
import { UsageBarChart } from './usage-bar-chart'
import {
  formatTokenCount,
  soundUsage,
  usageByMember,
  usageByTier,
  usageDayLabel,
  type UsageShare,
} from './usage-figures'
import { useSectionQuery } from '../use-section-query'

/**
 * The values are texts, as the select hands them back; they become numbers only for the request.
 * The tab starts with '30', so that entry has to stay in the list.
 */
const USAGE_PERIODS = [
  { value: '7', label: 'Last 7 days' },
  { value: '30', label: 'Last 30 days' },
  { value: '90', label: 'Last 90 days' },
]

/**
 * Reads the figures for the chosen period and hands them to UsageFigures. Changing the period
 * changes the query key, which starts another read; the refresh button repeats the read for the
 * present key.
 */
export function UsageTab() {
  const [period, setPeriod] = useState('30')
  const query = useSectionQuery({
    // Workspace and period are both part of the key, so the answers for 7, 30 and 90 days are kept
    // apart and one workspace never shows the figures of another.
    queryKey: (companyId) => queryKeys.usage.stats(companyId, period),
    // The answer is put right before it enters the cache. All that is drawn below can therefore
    // rely on numbers and lists where the service sent null or texts.
    queryFn: async () => soundUsage(await usageApi.getStats(Number(period))),
  })
  // The error is shown only while no request is running, so pressing refresh takes the old failure
  // away until the new attempt has ended.
  const { error, isFetching, refetch } = query
  // Those of the period before, until the answer for this one.
  const stats = useLastAnswer(query)
  // LoadedList works on lists, so the single answer is passed as a list of one, or an empty one
  // while nothing has been read. Once there are figures, a failed refresh adds a note above them
  // and leaves them in place.
  return (
    <>
      <SettingsHeaderActions>
        <Select label="Period" value={period} onValueChange={setPeriod} className="w-36">
          <SelectItems of={USAGE_PERIODS.map(({ value, label }) => [value, label])} />
        </Select>
        <Button
          aria-label="Refresh usage"
          title="Refresh usage"
          className="h-8 px-2"
          icon={<RefreshCw />}
          busy={isFetching}
          onClick={() => void refetch()}
        />
      </SettingsHeaderActions>
      <LoadedList
        query={query}
        name="usage"
        failure="Failed to load usage"
        items={stats ? [stats] : []}
        loading={<LoadingTab />}
      >
        <SettingsSectionStack>
          {error && !isFetching && <FailureNote>{messageOf(error, 'Failed to load usage')}</FailureNote>}
          {stats && <UsageFigures stats={stats} />}
        </SettingsSectionStack>
      </LoadedList>
    </>
  )
}

/**
 * Derives both tables and the chart from one answer at each render; nothing is kept in state, so
 * the parts can't disagree about the period they show.
 */
function UsageFigures({ stats }: { stats: UsageStats }) {
  const { overview, daily } = stats
  // Needed twice: for the table of members and for the count of active ones.
  const members = usageByMember(stats)
  const tiers = usageByTier(stats)
  // Serves the overview and a single day alike, since both carry the two counts. A day with 6 and
  // 4 tokens and the sign '/' reads "6 in / 4 out".
  const inAndOut = ({ tokens_in, tokens_out }: typeof overview | (typeof daily)[number], sign: string) =>
    `${formatTokenCount(tokens_in)} in ${sign} ${formatTokenCount(tokens_out)} out`
  // Only rows with initials count as active members, which is the same test that gives a row its
  // avatar in the table. An internal row without initials is listed but not counted. The chart
  // gets raw numbers along with the formatter, because it needs the values for its heights and the
  // short texts for its labels.
  return (
    <>
      <SettingsCard>
        <SettingsStatGrid>
          <SettingsStatTile
            label="Total tokens"
            value={formatTokenCount(overview.total_tokens)}
            hint={inAndOut(overview, '·')}
          />
          <SettingsStatTile
            label="API requests"
            value={overview.request_count.toLocaleString()}
            hint="Across the workspace"
          />
          <SettingsStatTile
            label="Active members"
            value={members.filter(({ initials }) => initials).length.toLocaleString()}
            hint="Members with attributed usage"
          />
        </SettingsStatGrid>
      </SettingsCard>
      <SettingsSection
        title="Token usage trend"
        description="Total tokens consumed per day across the workspace"
      >
        <SettingsCard>
          <UsageBarChart
            items={daily.map((day) => ({
              label: usageDayLabel(day.date),
              value: day.total_tokens,
              note: inAndOut(day, '/'),
            }))}
            format={formatTokenCount}
            emptyText="No usage recorded for this period yet"
            summary="Total tokens consumed per day"
          />
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title="Usage by member"
        description="Token consumption attributed to workspace members and internal services"
      >
        <UsageShareTable
          heading="Member"
          rows={members}
          emptyText="No member usage recorded yet. Usage will appear here once token events include user attribution."
        />
      </SettingsSection>
      <SettingsSection title="Usage by model" description="Token consumption grouped by model routing tier">
        <UsageShareTable heading="Model" rows={tiers} emptyText="No model usage recorded for this period" />
      </SettingsSection>
    </>
  )
}

/**
 * The width never falls below the smallest bar: a share of 0.3 is drawn at 2%, one of 75 at 75%. A
 * share of 0 gets the 2% too, so the exact figure has to be read from the column beside it. The
 * constant is declared further down, which works because it is read only when the component
 * renders.
 */
const ShareBar = ({ share }: { share: number }) => (
  <div className="h-1.5 overflow-hidden rounded-full bg-selected">
    <div className="h-full rounded-full bg-primary" style={{ width: `${Math.max(SMALLEST_BAR, share)}%` }} />
  </div>
)

/**
 * The heading also serves as the key of the first column, so it must differ from the names of the
 * other three; an equal one would merge two columns into one.
 */
interface UsageShareTableProps {
  heading: string
  rows: readonly UsageShare[]
  emptyText: string
}

/** So that a small share can be seen too. */
const SMALLEST_BAR = 2

/**
 * Shows the text for an empty table in a card instead of a table with headings alone. The rows are
 * drawn in the order in which they come, so sorting is up to the caller. Each id is both the row's
 * key and the source of the avatar's colour, so it has to be unique and stay the same between
 * reads.
 */
const UsageShareTable = ({ heading, rows, emptyText }: UsageShareTableProps) =>
  rows.length === 0 ? (
    <SettingsCard className="px-4 py-8 text-center text-muted-foreground">{emptyText}</SettingsCard>
  ) : (
    <SettingsTable
      className="min-w-[26rem]"
      columns={{
        [heading]: '',
        'Share of tokens': 'w-1/4 *:sr-only',
        Tokens: 'w-24 text-right',
        Share: 'w-20 text-right',
      }}
    >
      <GrowingRows rows={rows}>
        {({ id, name, detail, tokens, share, initials }) => (
          <tr key={id}>
            <td>
              <div className="flex items-center gap-3">
                {initials && (
                  <span
                    aria-hidden
                    style={avatarLook(id)}
                    className="grid size-8 shrink-0 place-items-center rounded-full text-2xs font-semibold"
                  >
                    {initials}
                  </span>
                )}
                <div className="min-w-0">
                  <p title={name} className="truncate font-medium">
                    {name}
                  </p>
                  <p title={detail} className="truncate text-sm text-muted-foreground">
                    {detail}
                  </p>
                </div>
              </div>
            </td>
            <td>
              <ShareBar share={share} />
            </td>
            <td className="text-right tabular-nums">{formatTokenCount(tokens)}</td>
            <td className="text-right text-muted-foreground tabular-nums">{share.toFixed(1)}%</td>
          </tr>
        )}
      </GrowingRows>
    </SettingsTable>
  )
