/*
 * Draws three cards on the home page that lead to the docs, the integrations and the users. Two of
 * them take their picture from live data: logos out of the integration catalogue and avatars of
 * the organisation's users, each with a plain icon while its list is empty. `HomeSetupCards`
 * decides where a press leads and draws nothing without an active workspace. The data hooks sit in
 * the child components, so they run only once the cards are drawn.
 */
import { BookOpen, Plug, UserPlus } from 'lucide-react'
import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { deployment } from '@/core/config'
import { useOrgUsers } from '@/core/data/shared-lists'
import { openInSystemBrowser } from '@/core/desktop/system-browser'
import { ROUTES } from '@/core/paths'
import { useIntegrationCatalog } from '@/integrations/use-integration-logos'
import { MemberAvatar } from '@/ui/avatar'
import { conversationWidthClass } from '@/ui/page-layout'
import { preferredIntegrations } from './preferred-integrations'

/**
 * How many avatars are drawn before the remaining people become a number.
 */
const SHOWN_PEOPLE = 3

interface HomeSetupCardProps {
  title: string
  /**
   * A lucide icon passed directly is enlarged by the class on its holder; nested logos and avatars
   * keep their own size.
   */
  visual: ReactNode
  onClick: () => void
}

/** In a narrow place a row, so that what people have come for stays in sight. */
const HomeSetupCard = ({ title, visual, onClick }: HomeSetupCardProps) => (
  <button
    type="button"
    onClick={onClick}
    className="flex min-h-10 items-center justify-between gap-2 rounded-xl border bg-surface-raised px-3.5 py-1.5 text-left transition-colors hover:border-border-strong hover:bg-hover @xl:flex-col @xl:items-start @xl:py-3"
  >
    <span className="order-2 flex h-6 items-center text-primary @xl:order-none [&>.lucide]:size-5">
      {visual}
    </span>
    <span className="font-medium">{title}</span>
  </button>
)

function IntegrationLogos() {
  // Until there is data the catalogue counts as empty, so loading looks the same as having no
  // integrations: the plug icon.
  const { data: catalogue = [] } = useIntegrationCatalog()
  const shown = preferredIntegrations(catalogue)
  if (shown.length === 0) return <Plug />
  return (
    <span className="flex -space-x-1 @xl:space-x-1">
      {shown.map(({ unique_key, display_name, logo }) => (
        <span key={unique_key} className="grid size-6 place-items-center rounded-full border bg-white">
          <img src={logo} alt={display_name} title={display_name} className="size-3.5 object-contain" />
        </span>
      ))}
    </span>
  )
}

function Teammates() {
  const { users } = useOrgUsers()
  if (users.length === 0) return <UserPlus />
  // With five users there are three avatars and '+2'. With three or fewer this is zero or
  // negative, and the badge is left out.
  const others = users.length - SHOWN_PEOPLE
  return (
    <span className="flex -space-x-1">
      {users.slice(0, SHOWN_PEOPLE).map((user) => (
        <MemberAvatar key={user.id} size="sm" stacked member={user} className="ring-2 ring-surface-raised" />
      ))}
      {others > 0 && (
        <span className="relative grid h-6 min-w-6 place-items-center rounded-full bg-muted px-1 text-2xs font-medium text-muted-foreground ring-2 ring-surface-raised">
          +{others}
        </span>
      )}
    </span>
  )
}

/** What makes a new workspace useful. */
export function HomeSetupCards() {
  const navigate = useNavigate()
  const { activeWorkspaceId } = useAuth()
  // Comes after the hooks, whose number and order must not change between renders.
  if (!activeWorkspaceId) return null
  return (
    <div className={`${conversationWidthClass} grid gap-2 px-6 @xl:grid-cols-3 @xl:gap-3`}>
      <HomeSetupCard
        title="Explore the docs"
        visual={<BookOpen />}
        onClick={() => openInSystemBrowser(deployment.docsUrl)}
      />
      <HomeSetupCard
        title="Connect an integration"
        visual={<IntegrationLogos />}
        onClick={() => void navigate(ROUTES.INTEGRATIONS)}
      />
      <HomeSetupCard
        title="Invite your team"
        visual={<Teammates />}
        onClick={() => void navigate(ROUTES.USERS)}
      />
    </div>
  )
}
