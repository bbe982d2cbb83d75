/*
 * Draws the side panel of a channel, with one tab for its description, notifications and people
 * and another for its webhooks. The lists arrive ready from the page, and adding people is left to
 * the page as well. What the panel keeps itself is the open tab.
 */
import { Plus, Users, Webhook } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { ReadState } from '@/core/query/read-state'
import type { OrgGroup, OrgUser, Topic } from '@/core/records'
import { IncomingWebhooksSection } from '@/integrations/webhooks/incoming-webhooks-section'
import { MemberAvatar } from '@/ui/avatar'
import { Badge } from '@/ui/badge'
import { LoadedList } from '@/ui/loaded-list'
import { orgUserDisplayName } from '@/ui/members'
import { Tab, TabList, TabPanel, Tabs } from '@/ui/tabs'
import { RightSidePanel } from '../right-side-panel'
import { ChannelDescriptionField } from './channel-description-field'
import { ChannelNotificationRow } from './channel-notification-row'

interface ChannelSettingsPanelProps {
  /**
   * The id also serves as the key of the description field, so a draft of one channel is never
   * carried into the field of another.
   */
  topic: Pick<Topic, 'id' | 'title' | 'description'>
  /** The read that gives those who have access. */
  members: ReadState
  /**
   * Shown as given, with no filter here. The page passes everybody who has access, so a person let
   * in by a group has a row beside the row of that group.
   */
  people: readonly OrgUser[]
  /**
   * Only the groups that were chosen for the channel. They follow the people in the same list, and
   * both together decide whether the list counts as empty.
   */
  groups: readonly OrgGroup[]
  /**
   * The row of this user says "You" in place of the role.
   */
  currentUserId: string
  /**
   * The panel changes no members itself; the page opens its members dialog for this.
   */
  onAddPeople: () => void
}

/**
 * One line for a person or a group. The style sets the first letter of each word in capitals, so a
 * role such as team_lead, whose underscore the caller turns into a space, reads "Team Lead".
 */
const Row = ({ icon, name, tag }: { icon: ReactNode; name: string; tag: string }) => (
  <li className="flex h-8 items-center gap-2 px-2">
    {icon}
    <span className="min-w-0 flex-1 truncate">{name}</span>
    <Badge className="capitalize">{tag}</Badge>
  </li>
)

/** What belongs to a channel, beside its messages. */
export function ChannelSettingsPanel({
  topic,
  members,
  people,
  groups,
  currentUserId,
  onAddPeople,
}: ChannelSettingsPanelProps) {
  // Lives as long as the panel is mounted. The page unmounts it while artifacts, a profile or the
  // browser are open, so it comes back with the people.
  const [tab, setTab] = useState<'people' | 'webhooks'>('people')
  // The tabs stand around the whole panel because the tab list is in its header and the contents
  // are in its body. With "contents" this wrapper makes no box of its own, and the panel stays a
  // direct part of the page's row.
  return (
    <Tabs value={tab} onValueChange={setTab} className="contents">
      <RightSidePanel
        label={`${topic.title} settings`}
        header={
          <TabList label="Channel panel">
            <Tab value="people">
              <Users /> People
            </Tab>
            <Tab value="webhooks">
              <Webhook /> Webhooks
            </Tab>
          </TabList>
        }
      >
        <TabPanel value="people" className="flex flex-col gap-4 overflow-y-auto p-3">
          <ChannelDescriptionField key={topic.id} topic={topic} />
          <ChannelNotificationRow topicId={topic.id} />
          <section aria-label="People" className="flex flex-col">
            <h2 className="px-2 pb-1 text-sm font-medium text-muted-foreground">People</h2>
            <button
              type="button"
              onClick={onAddPeople}
              className="flex h-8 items-center gap-2 rounded-md px-2 text-left hover:bg-hover"
            >
              <span className="grid size-6 place-items-center text-muted-foreground">
                <Plus />
              </span>
              Add people
            </button>
            <LoadedList inline query={members} name="people" items={[...people, ...groups]} />
            <ul>
              {people.map((user) => (
                <Row
                  key={user.id}
                  icon={<MemberAvatar size="sm" member={user} />}
                  name={orgUserDisplayName(user)}
                  tag={user.id === currentUserId ? 'You' : user.role.replaceAll('_', ' ')}
                />
              ))}
              {groups.map(({ id, name }) => (
                <Row
                  key={id}
                  icon={
                    <span className="grid size-6 place-items-center rounded-full bg-muted text-muted-foreground [&_.lucide]:size-3.5">
                      <Users />
                    </span>
                  }
                  name={name}
                  tag="Group"
                />
              ))}
            </ul>
          </section>
        </TabPanel>
        <TabPanel value="webhooks" className="flex flex-col gap-2 overflow-y-auto p-3">
          <IncomingWebhooksSection target={topic} />
        </TabPanel>
      </RightSidePanel>
    </Tabs>
  )
}
