/*
 * Lets somebody with only a link token ask for a call by name and email. The form checks and
 * perhaps stores the details, then calls the ask it gets from JoinCall, which runs the steps
 * through the way given here: send the request, look for the answer, and trade the admitted
 * request for media room access. That access is wrapped in a session with mostly empty call data,
 * so that guests can use the same room as others.
 */
import { useState } from 'react'
import { useAuth } from '@/core/accounts/auth-provider'
import { deployment } from '@/core/config'
import { type JamJoinSession, jamsApi } from '@/core/endpoints/jams'
import { textValue } from '@/core/json-record'
import { readStoredRecord, writeStoredValue } from '@/core/page-storage'
import type { Jam } from '@/core/records'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { JoinCall, type JoinTexts } from './join-call'

const STORAGE_KEY = 'orvel_jam_guest'
/**
 * No listen is given for guests, so the host's answer is found by looking alone, and this interval
 * bounds how long it goes unnoticed between two looks.
 */
const LOOK_MS = 3000

const isEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)

/** A guest learns nothing of the call but how to reach its media room. */
const guestSession = (token: string, jamId: string, livekit: JamJoinSession['livekit']): JamJoinSession => ({
  jam: {
    id: jamId,
    status: 'active',
    sfu_provider: 'livekit',
    participants: [],
    participant_count: 0,
    join_token: token,
    company_id: '',
    anchor_type: '' as Jam['anchor_type'],
    anchor_id: '',
    started_by: '',
    started_at: '',
    sfu_room_name: '',
    created_at: '',
  },
  livekit,
})

const TEXTS: JoinTexts = {
  asking: {
    title: 'Join the jam',
    description: "Enter your details and we'll ask the host to let you in.",
    submit: 'Request to join',
  },
  waiting: {
    title: 'Waiting to be admitted',
    description: "The host has been notified — you'll join automatically once they let you in.",
  },
  left: { title: 'You left the jam', description: 'You can rejoin if you need to.', submit: 'Ask again' },
  error: {
    title: "Couldn't join",
    description: 'This jam may have ended. Please try again.',
    submit: 'Ask again',
  },
}

/**
 * For somebody without an account in the workspace, who gives a name and an address. The device keeps them for the next
 * call, but those of nobody who is signed in: they would outlast the sign-out.
 */
export function JamGuestJoin({ token }: { token: string }) {
  const { isAuthenticated, dbUser } = useAuth()
  // Null also while a signed-in user has no record yet; the stored details then serve as the
  // starting values.
  const account = isAuthenticated ? dbUser : null
  // Read once, at the first render. A later change of the account doesn't overwrite what has been
  // typed.
  const [known] = useState(() => account ?? readStoredRecord('localStorage', STORAGE_KEY))
  // Falls back to an empty string so that the input is controlled from the start.
  const [typedName, setName] = useState(textValue(known.name) ?? '')
  const [typedEmail, setEmail] = useState(textValue(known.email) ?? '')
  /** Whoever still types an address isn't told that it is wrong. */
  const [wasLeft, setLeft] = useState(false)
  // Checks and requests use the trimmed values while the inputs keep the typed ones. Trimming in
  // the inputs would swallow the space after a first name before the next word is typed.
  const [name, email] = [typedName.trim(), typedEmail.trim()]
  const canAsk = name !== '' && isEmail(email)
  return (
    <JoinCall
      way={{
        ask: async () => {
          // The token from the link says which call is meant, and it goes along with each of the
          // three guest requests.
          const { request_id, status } = await jamsApi.guestRequestJoin(token, name, email)
          return { requestId: request_id, status }
        },
        look: (requestId) => jamsApi.guestGetRequest(token, requestId),
        interval: LOOK_MS,
        // Only an admitted request gets this far. The call's id is first learned here, from the
        // answer.
        join: async (requestId) => {
          const { jam_id, livekit } = await jamsApi.guestMintToken(token, requestId)
          return guestSession(token, jam_id, livekit)
        },
      }}
      texts={TEXTS}
      guestName={name}
      canAsk={canAsk}
    >
      {(submitLabel, isBusy, ask) => (
        <form
          noValidate
          className="flex flex-col gap-4 text-left"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and reload the page.
            event.preventDefault()
            // The same conditions as on the button, held here too so that no second request goes
            // out while one is being sent.
            if (!canAsk || isBusy) return
            // Written only when a request is sent, so half-typed or malformed details never reach
            // the storage.
            if (!account) writeStoredValue('localStorage', STORAGE_KEY, { name, email })
            ask()
          }}
        >
          <Field label="Name" id="guest-name">
            <Input
              required
              autoComplete="name"
              placeholder="Your name"
              value={typedName}
              onChange={({ target }) => setName(target.value)}
            />
          </Field>
          <Field
            label="Email"
            id="guest-email"
            error={wasLeft && email && !isEmail(email) ? 'Enter a valid email address.' : undefined}
          >
            <Input
              type="email"
              required
              autoComplete="email"
              placeholder={deployment.exampleEmail}
              value={typedEmail}
              onChange={({ target }) => setEmail(target.value)}
              onBlur={() => setLeft(true)}
            />
          </Field>
          <Button
            type="submit"
            variant="primary"
            size="lg"
            className="w-full"
            disabled={!canAsk}
            busy={isBusy}
          >
            {submitLabel}
          </Button>
        </form>
      )}
    </JoinCall>
  )
}
