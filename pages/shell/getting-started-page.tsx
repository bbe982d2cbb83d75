/*
 * Renders a static welcome page: three numbered steps, a hint about direct messages and two
 * buttons that lead on. The steps come from a constant list, and the page adds each one's number
 * and whether it is the last. The one piece of state is whether the popover for picking a
 * recipient is open; the buttons at the bottom navigate by route constants.
 */
import {
  ArrowRight,
  FolderKanban,
  Headphones,
  type LucideIcon,
  MessageCircle,
  MessageSquarePlus,
  Users,
} from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { NewMessagePopover } from '@/conversations/new-message-popover'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { pageContentClass, pagePaddingClass } from '@/ui/page-layout'

/**
 * What a step says. Its number and whether it is last are left out, because they follow from its
 * place in the list.
 */
interface GettingStartedStepProps {
  Icon: LucideIcon
  title: string
  description: string
}

/**
 * The order here is the order on the page, and the numbers follow it, so moving an entry renumbers
 * the steps. The titles also serve as React keys and have to stay distinct.
 */
const STEPS: readonly GettingStartedStepProps[] = [
  {
    Icon: Users,
    title: 'Talk it out in a Channel',
    description:
      'A channel is a shared thread for the people you choose, a group or the whole company. Everyone added can read and reply. Mention @orvel to bring the agent in without leaving the conversation.',
  },
  {
    Icon: FolderKanban,
    title: 'Focus the work in a Project',
    description:
      'When a discussion becomes real work, move it into a project: a group of people on a shared initiative. Members share the same agents, while each project’s memory and files stay apart from every other project.',
  },
  {
    Icon: Headphones,
    title: "Jam when text isn't enough",
    description:
      'A Jam is a live audio or video call that you start from a channel or DM, with live captions. When it ends, an AI summary is posted back to the conversation.',
  },
]

/**
 * On narrow screens the number stands left of the text and the connecting line runs down; from the
 * `sm` breakpoint the number is above the text and the line runs across to the next column. The
 * negative right margin carries it over part of the gap between columns. The last step has no
 * line, as nothing follows it, and the line is hidden from screen readers because it says nothing.
 */
const GettingStartedStep = ({
  step,
  isLast,
  Icon,
  title,
  description,
}: GettingStartedStepProps & { step: number; isLast: boolean }) => (
  <li className="flex gap-4 sm:flex-col sm:gap-3">
    <div className="flex flex-col items-center gap-2 sm:flex-row">
      <span className="grid size-7 shrink-0 place-items-center rounded-full border border-primary text-sm font-semibold text-primary">
        {step}
      </span>
      {!isLast && <span aria-hidden className="w-px flex-1 bg-border sm:-mr-4 sm:h-px sm:w-auto" />}
    </div>
    <div className="min-w-0 pb-6 sm:pb-0">
      <h3 className="flex items-center gap-2 font-semibold">
        <Icon className="text-primary" />
        {title}
      </h3>
      <p className="mt-1.5 text-muted-foreground">{description}</p>
    </div>
  </li>
)

/** How work is organised here, and the first things to do. */
export function GettingStartedPage() {
  const navigate = useNavigate()
  // The popover is controlled: it reports opening and closing through `setPicking` and shows what
  // this state says.
  const [isPicking, setPicking] = useState(false)
  // With three steps the indexes 0 to 2 become the numbers 1 to 3, and index 2 equals the length
  // minus one, which marks the last. The grid has three columns to match, so a fourth step would
  // wrap onto a second row.
  return (
    <div className={pagePaddingClass}>
      <div className={pageContentClass}>
        <PageHeader
          title="Welcome to Orvel"
          description="A shared workspace for your group with AI teammates built in: talk things through, focus inside projects, and let your agents put skills and integrations to work."
        />
        <section>
          <h2 className="mb-4 text-md font-semibold">How work flows in Orvel</h2>
          <ol className="grid sm:grid-cols-3 sm:gap-6">
            {STEPS.map((step, index) => (
              <GettingStartedStep
                key={step.title}
                {...step}
                step={index + 1}
                isLast={index === STEPS.length - 1}
              />
            ))}
          </ol>
        </section>
        <section className="flex gap-3 rounded-xl border bg-surface-sunken p-4">
          <MessageCircle className="mt-0.5 text-primary" />
          <div>
            <h2 className="font-semibold">Not everything needs a channel</h2>
            <p className="mt-1 text-muted-foreground">
              Direct messages are the place for one-on-one or small private conversations. Mentioning @orvel
              and starting a Jam work there as well.{' '}
              <NewMessagePopover open={isPicking} onOpenChange={setPicking} align="start" side="bottom">
                <button
                  type="button"
                  className="rounded-sm font-medium text-primary underline underline-offset-2"
                >
                  Send a direct message
                </button>
              </NewMessagePopover>
            </p>
          </div>
        </section>
        <div className="grid gap-3 sm:grid-cols-2">
          <Button
            variant="primary"
            size="lg"
            icon={<MessageSquarePlus />}
            onClick={() => void navigate(ROUTES.NEW_TOPIC)}
          >
            Create channel
          </Button>
          <Button size="lg" onClick={() => void navigate(ROUTES.DASHBOARD)}>
            Explore projects
            <ArrowRight />
          </Button>
        </div>
      </div>
    </div>
  )
}
