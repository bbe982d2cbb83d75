/** The window that rings: it leads into the call, or away from it. */
import type { JamAnchorType } from '@host/bridge'
import { Phone, PhoneMissed, PhoneOff } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { placeToHand } from '@/core/accounts/connected-workspaces'
import { isUser, ownKey } from '@/core/accounts/user-key'
import { useInterval } from '@/core/clock'
import { desktopBridge } from '@/core/desktop/bridge'
import { jamsApi } from '@/core/endpoints/jams'
import { useDocumentTitle } from '@/core/page-meta'
import type { Jam } from '@/core/records'
import { avatarLook } from '@/core/theme/avatar-color'
import { onStoredElsewhere, writeStored } from '@/core/page-storage'
import { useAsyncValue } from '@/core/use-async-value'
import { useLatest } from '@/core/use-latest'
import { wait } from '@/core/wait'
import { useWindowEvent } from '@/core/use-window-event'
import { AvatarImageWithInitials } from '@/ui/avatar'
import { cn } from '@/ui/cn'
import { fullNameInitials } from '@/ui/members'
import { profileImageUrl } from '@/ui/profile-image'
import { jamPopupHref } from './call-windows'
import { callerOf } from './caller'
import './incoming-call.css'
import { startRinging, stopRinging } from './ringtone'
import { unnamedAnchor, useAnchorName } from './use-anchor-name'
import { useCloseWithAccount } from './use-close-with-account'

/**
 * How long the window rings, how often it asks whether the call still runs, how long a decline may
 * hold the window open, and how long the missed notice stays. A ring of 20000 ms leaves room for
 * about six checks of 3000 ms.
 */
const RING_MS = 20_000
const CHECK_MS = 3000
const DECLINE_MS = 1500
const MISSED_SHOWN_MS = 4000
/** Tells the account's other windows in this browser, which ring as well. */
const answeredKey = () => ownKey('orvel.answered-jam')

/**
 * Both route parameters are optional, so a missing one becomes an empty id. The key mounts a fresh
 * IncomingCall for another conversation or topic; without it, the end state, the decline flag and
 * the running ring timer of one call would carry over into the next.
 */
export function IncomingJamCallPopup({ anchorType }: { anchorType: JamAnchorType }) {
  const { dmId, topicId } = useParams()
  const id = (anchorType === 'dm' ? dmId : topicId) ?? ''
  return <IncomingCall key={`${anchorType}:${id}`} kind={anchorType} id={id} />
}

/**
 * An empty id answers null without a request. The table stands outside the component, so the
 * function for one kind stays the same from render to render.
 */
const reads: Record<JamAnchorType, (id: string) => Promise<Jam | null>> = {
  dm: async (id) => (id ? jamsApi.getDMJam(id) : null),
  topic: async (id) => (id ? jamsApi.getTopicJam(id) : null),
}

/**
 * Ringing, polling and the storage listener all end in `end`, and one effect below acts on it. The
 * user's own answers, accept and decline, don't pass through that state.
 */
function IncomingCall({ kind, id }: { kind: JamAnchorType; id: string }) {
  const read = reads[kind]
  const { value, error } = useAsyncValue(id, read)
  /** Undefined until it is known, null when nobody calls any more. */
  const jam = error === undefined ? value : null
  /** How it has ended without a word of the user's here. */
  const [end, setEnd] = useState<'missed' | 'answered elsewhere'>()
  const { dbUser } = useAuth()
  // A ref, since it must count at once: a second press in the same render has to see it, and so
  // does the effect on `end` while the decline is still on its way.
  const isDeclining = useRef(false)

  const name = useAnchorName(kind, id)
  // Two kinds of missing name: undefined is not known yet and gives the bare title, while an empty
  // one is known to be empty and takes the word for its kind.
  useDocumentTitle(name === undefined ? 'Incoming Jam' : `Incoming Jam · ${name || unnamedAnchor[kind]}`)

  useEffect(() => {
    startRinging()
    // Counts from the opening of the window, not from the moment the call is known. An end that is
    // already set stays, so 'answered elsewhere' doesn't turn into 'missed'.
    const timer = setTimeout(() => setEnd((end) => end ?? 'missed'), RING_MS)
    return () => {
      clearTimeout(timer)
      stopRinging()
    }
  }, [])
  // The browser doesn't run effect cleanups when it discards the page, so the cleanup above
  // wouldn't stop the sound there.
  useWindowEvent('pagehide', stopRinging)

  // Starts once the call is known and stops with its end. It has to run in the background too, as
  // a ringing window may well not be the one in front.
  useInterval(
    () => {
      const check = async () => {
        // Compares with the call that rang. If that was 'j' and the service now answers null,
        // undefined differs from 'j' and the call is missed; a newer call 'k' in the same place
        // counts as missed as well.
        const running = await read(id)
        if (running?.id !== jam?.id || running?.status !== 'active') setEnd('missed')
        else if (running.participants?.some(({ user_id }) => isUser(dbUser, user_id)))
          setEnd('answered elsewhere')
      }
      // Without an answer nothing is known, and it goes on ringing.
      check().catch(() => {})
    },
    CHECK_MS,
    { enabled: Boolean(jam) && !end, runInBackground: true },
  )

  // The desktop is asked to close its window and window.close() follows in any case. Outside the
  // desktop the optional chain does nothing, and without an id there is no call window to name.
  const close = () => {
    if (id)
      desktopBridge()
        ?.closeJamCallWindow?.(kind, id, placeToHand())
        .catch(() => {})
    window.close()
  }
  useCloseWithAccount(close)
  // Lets the effects below read the current call and close function without listing them as
  // dependencies, which would subscribe again or restart the timer on a render.
  const latest = useLatest({ jam, close })
  // Both answers pass through here before anything slow happens, so that the sound stops and the
  // other windows learn of it at once.
  const noteAnswer = () => {
    stopRinging()
    // Storage tells of a text only when it differs from the last one, and a call may ring again.
    writeStored('localStorage', answeredKey(), `${jam?.id} ${Date.now()}`)
  }
  useEffect(
    () =>
      onStoredElsewhere(answeredKey(), (answered) => {
        // The space after the id belongs to the match: a note 'j12 1700' must not end the ringing
        // of 'j1'. A removed entry has no text and matches nothing.
        const { jam } = latest()
        if (jam && answered?.startsWith(`${jam.id} `)) setEnd('answered elsewhere')
      }),
    [latest],
  )
  useEffect(() => {
    // While a decline is on its way, decline() closes the window itself. Without this check the
    // ring timer could run out meanwhile and report a declined call as missed.
    if (!end || isDeclining.current) return undefined
    stopRinging()
    const { jam, close } = latest()
    if (end === 'answered elsewhere') {
      close()
      return undefined
    }
    // The caller learns of it by the silence, too.
    if (jam) jamsApi.missed(jam.id).catch(() => {})
    // Leaves the notice readable for four seconds, then closes with whatever close function is
    // current by then.
    const timer = setTimeout(() => latest().close(), MISSED_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [end, latest])

  // The request gets a head start before the window goes, but no more than 1500 ms: an answer
  // after 400 ms closes it then, a silent service after 1500. A failed request is swallowed, so
  // the window closes all the same.
  const decline = async () => {
    if (isDeclining.current) return
    isDeclining.current = true
    noteAnswer()
    if (jam) await Promise.race([jamsApi.decline(jam.id).catch(() => {}), wait(DECLINE_MS)])
    close()
  }
  // The note has to be written first, because the navigation ends this page. replace() keeps the
  // ringing page out of the history, so going back doesn't ring again.
  const accept = () => {
    noteAnswer()
    location.replace(jamPopupHref(kind, id))
  }

  // The early returns stand below the hooks, which React needs to be called in the same order on
  // each render.
  if (!id) return <Screen>Missing {kind === 'dm' ? 'conversation' : 'topic'}</Screen>
  if (end === 'missed')
    return (
      <Screen>
        <PhoneMissed className="size-8 text-danger" />
        <h1 className="mt-4 text-xl font-semibold text-foreground">Missed jam</h1>
        <p className="mt-1">You missed a jam{name && ` in ${name}`}.</p>
      </Screen>
    )
  // Blank while the call is not known, and for the moment between an answer elsewhere and the
  // closing. A null call goes on to the card: accepting needs just the kind and the id.
  if (jam === undefined || end) return <Screen />
  return <RingingCard jam={jam} name={name} onAccept={accept} onDecline={() => void decline()} />
}

const Screen = ({ children }: { children?: ReactNode }) => (
  <main className="flex h-dvh flex-1 flex-col items-center justify-center bg-background px-8 text-center text-balance text-muted-foreground">
    {children}
  </main>
)

interface RingingCardProps {
  jam: Jam | null
  name: string | undefined
  onAccept: () => void
  onDecline: () => void
}

/**
 * The visible texts are doubled by a hidden alert, which lets a screen reader announce the call
 * without the focus moving there. callerOf also takes a null call, and the card then speaks of a
 * teammate if it gets a fallback.
 */
function RingingCard({ jam, name, onAccept, onDecline }: RingingCardProps) {
  const caller = callerOf(jam)
  // Escape declines just while the card is mounted, so on the missed notice the key does nothing
  // here.
  useWindowEvent('keydown', (event) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    onDecline()
  })
  return (
    <Screen>
      <div className="sr-only" role="alert">
        <h1>Incoming jam</h1>
        <p>
          {caller.name} started a jam{name && ` in ${name}`}.
        </p>
      </div>
      <p className="text-xs font-semibold tracking-widest uppercase">Incoming Jam</p>
      <h2 className="mt-2 text-2xl font-semibold wrap-anywhere text-foreground">{name || 'Jam starting'}</h2>
      <p className="mt-1 text-md">{caller.isFallback ? 'A teammate' : caller.name} is starting a jam</p>
      <span className="jam-caller relative my-[min(3.5rem,7dvh)] block size-[min(8rem,28dvh)] rounded-full">
        <span className="relative block size-full overflow-hidden rounded-full text-4xl">
          <AvatarImageWithInitials
            src={profileImageUrl(caller.imageKey)}
            alt=""
            initials={fullNameInitials(caller.name)}
            initialsStyle={avatarLook(caller.userId ?? caller.name)}
          />
        </span>
      </span>
      <div className="flex gap-16">
        <AnswerButton label="Decline" icon={<PhoneOff />} className="bg-[#d8323c]" onClick={onDecline} />
        <AnswerButton label="Accept" icon={<Phone />} className="bg-[#178a4e]" onClick={onAccept} />
      </div>
    </Screen>
  )
}

interface AnswerButtonProps {
  label: string
  icon: ReactNode
  className: string
  onClick: () => void
}

/**
 * The button carries its name as a label and the caption below is hidden from screen readers, or
 * the word would be read twice.
 */
const AnswerButton = ({ label, icon, className, onClick }: AnswerButtonProps) => (
  <span className="flex flex-col items-center gap-2 text-sm">
    <button
      type="button"
      aria-label={label}
      className={cn(
        'grid size-16 place-items-center rounded-full text-white transition hover:brightness-115 active:brightness-90 [&_.lucide]:size-6',
        className,
      )}
      onClick={onClick}
    >
      {icon}
    </button>
    <span aria-hidden>{label}</span>
  </span>
)
