/** The source files of the sample canvases, as their agents have written them. */

type Files = Record<string, string>

/** `String.raw` keeps what stands in the files' own templates. */
const source = String.raw

/** What they all look like: the colours are the application's own. */
const styles = source`
* { box-sizing: border-box; }
body { padding: 24px; }
main { max-width: 860px; margin: 0 auto; display: grid; gap: 20px; }
h1 { margin: 0; font-size: 20px; font-weight: 600; letter-spacing: -0.01em; }
h2 { margin: 0; font-size: 14px; font-weight: 600; }
p { margin: 0; }
.quiet { color: var(--muted-foreground); }
.row { display: flex; align-items: center; gap: 12px; }
.row > :first-child { flex: 1; min-width: 0; }
.card { display: grid; gap: 12px; padding: 16px; border: 1px solid var(--border); border-radius: 12px; background: var(--card); }
.figures { display: grid; grid-template-columns: repeat(auto-fit, minmax(140px, 1fr)); gap: 12px; }
.figure strong { display: block; font-size: 24px; font-weight: 600; font-variant-numeric: tabular-nums; }
ul { margin: 0; padding: 0; list-style: none; display: grid; }
li { padding: 10px 0; border-top: 1px solid var(--border); }
li:first-child { border-top: 0; }
button { height: 30px; padding: 0 12px; border: 1px solid var(--border); border-radius: 8px; background: var(--background); color: var(--foreground); font: inherit; font-weight: 500; }
button:hover { background: var(--accent); }
button.main { border-color: transparent; background: var(--primary); color: var(--primary-foreground); }
button:disabled { opacity: 0.5; }
input { height: 30px; padding: 0 10px; border: 1px solid var(--input); border-radius: 8px; background: var(--background); color: var(--foreground); font: inherit; }
input[type='checkbox'] { width: 16px; height: 16px; accent-color: var(--primary); }
input[type='number'] { width: 90px; }
:focus-visible { outline: 2px solid var(--ring); outline-offset: 1px; }
`

/** Asks a service when the canvas opens, and again on demand. */
const useAnswer = source`
import { useCallback, useEffect, useState } from 'react'
import { callAction } from 'orvel'

export function useAnswer(action, args) {
  const [state, setState] = useState({ isLoading: true })
  const load = useCallback(
    () =>
      callAction(action, args).then(
        (answer) => setState({ answer }),
        (error) => setState({ error: error.message }),
      ),
    [action, JSON.stringify(args)],
  )
  useEffect(() => void load(), [load])
  return { ...state, load }
}
`

/**
 * Shows the week as figures and bars, and lets the reader correct one day. A click on a bar
 * chooses the day, DayEditor saves it, and onSaved loads the week again. The editor's key holds
 * the day and its orders, because useState reads its initial value only on mounting: when Monday
 * goes from 40 to 45, 'Monday40' becomes 'Monday45' and the field starts afresh. The answer must
 * hold at least one day, and one called Monday, since best and day are used unchecked. Of equal
 * days the earlier is best. A refused confirmation stays silent; other errors are notified.
 */
export const weekChart: Files = {
  'styles.css': styles,
  'use-answer.js': useAnswer,
  'day-editor.jsx': source`
import { useState } from 'react'
import { callAction, notify } from 'orvel'

/** Corrects the orders of one day. The workspace asks before anything changes. */
export function DayEditor({ day, onSaved }) {
  const [orders, setOrders] = useState(String(day.orders))
  const [isSaving, setSaving] = useState(false)
  async function save(event) {
    event.preventDefault()
    setSaving(true)
    try {
      await callAction('set_orders', { day: day.day, orders: Number(orders) })
      notify(day.day + ' has ' + orders + ' orders now.', 'success')
      onSaved()
    } catch (error) {
      if (error.code !== 'confirmation_denied') notify(error.message, 'error')
    }
    setSaving(false)
  }
  return (
    <form className="row" onSubmit={save}>
      <label htmlFor="orders">Orders on {day.day}</label>
      <input id="orders" type="number" min="0" value={orders} onChange={(event) => setOrders(event.target.value)} />
      <button className="main" disabled={isSaving || orders === String(day.orders)}>Save</button>
    </form>
  )
}
`,
  'app.jsx': source`
import { useState } from 'react'
import { Bar, BarChart, CartesianGrid, Cell, ResponsiveContainer, Tooltip, XAxis, YAxis } from 'recharts'
import { DayEditor } from './day-editor.jsx'
import { useAnswer } from './use-answer.js'

export default function App() {
  const { answer, error, load } = useAnswer('list_week', {})
  const [chosen, setChosen] = useState('Monday')
  if (error) return <main><h1>This week's orders</h1><p className="quiet">{error}</p></main>
  if (!answer) return <main><h1>This week's orders</h1><p className="quiet">Loading…</p></main>
  const days = answer.days
  const total = days.reduce((sum, day) => sum + day.orders, 0)
  const best = days.reduce((best, day) => (day.orders > best.orders ? day : best))
  const day = days.find((one) => one.day === chosen)
  return (
    <main>
      <h1>This week's orders</h1>
      <section className="figures">
        <div className="card figure"><span className="quiet">Orders</span><strong>{total.toLocaleString()}</strong></div>
        <div className="card figure"><span className="quiet">Best day</span><strong>{best.day}</strong></div>
        <div className="card figure"><span className="quiet">Returns</span><strong>{days.reduce((sum, day) => sum + day.returns, 0)}</strong></div>
      </section>
      <section className="card">
        <h2>Day by day</h2>
        <ResponsiveContainer width="100%" height={260}>
          <BarChart data={days} margin={{ top: 8, right: 0, bottom: 0, left: -16 }}>
            <CartesianGrid vertical={false} stroke="var(--border)" />
            <XAxis dataKey="day" tickFormatter={(day) => day.slice(0, 3)} tickLine={false} axisLine={false} tick={{ fill: 'var(--muted-foreground)', fontSize: 12 }} />
            <YAxis tickLine={false} axisLine={false} tick={{ fill: 'var(--muted-foreground)', fontSize: 12 }} />
            <Tooltip cursor={{ fill: 'var(--accent)' }} contentStyle={{ background: 'var(--popover)', border: '1px solid var(--border)', borderRadius: 8 }} />
            <Bar dataKey="orders" radius={[6, 6, 0, 0]} isAnimationActive={false} onClick={(bar) => setChosen(bar.payload.day)}>
              {days.map((one) => <Cell key={one.day} fill={one.day === chosen ? 'var(--chart-2)' : 'var(--chart-1)'} />)}
            </Bar>
          </BarChart>
        </ResponsiveContainer>
        <DayEditor key={day.day + day.orders} day={day} onSaved={load} />
      </section>
    </main>
  )
}
`,
}

/**
 * Groups the found messages by reason, in the order in which each reason first appears: 'Too
 * small', 'Damaged', 'Too small' gives two sections. What has been sent is kept under 'label/' and
 * the item's id, the same keys in the shared records and in the state, so that a label sent
 * earlier disables its button too. sendLabel sends first, then records, then updates the screen;
 * if sending fails, nothing is recorded and the button stays usable. The arguments of useAnswer
 * are a new object on each render, which is why the hook compares them as JSON: otherwise it would
 * load without end.
 */
const returnsBoard: Files = {
  'styles.css': styles,
  'use-answer.js': useAnswer,
  'app.jsx': source`
import { useEffect, useState } from 'react'
import { callAction, notify, shared } from 'orvel'
import { useAnswer } from './use-answer.js'

export default function App() {
  const { answer, error } = useAnswer('search_messages', { words: 'return', days: 7 })
  const [sent, setSent] = useState({})
  useEffect(() => {
    shared.list('label/').then((records) => setSent(Object.fromEntries(records.map(({ key }) => [key, true]))), () => {})
  }, [])
  async function sendLabel(item) {
    try {
      await callAction('send_message', { subject: 'Your return label', about: item.title })
      await shared.set('label/' + item.id, true)
      setSent((known) => ({ ...known, ['label/' + item.id]: true }))
    } catch (error) {
      if (error.code !== 'confirmation_denied') notify(error.message, 'error')
    }
  }
  const items = answer?.items ?? []
  const reasons = [...new Set(items.map((item) => item.reason))]
  return (
    <main>
      <h1>Returns of the week</h1>
      {error && <p className="quiet">{error}</p>}
      {!answer && !error && <p className="quiet">Loading…</p>}
      {reasons.map((reason) => (
        <section className="card" key={reason}>
          <h2>{reason}</h2>
          <ul>
            {items.filter((item) => item.reason === reason).map((item) => (
              <li className="row" key={item.id}>
                <span>{item.title}</span>
                <span className="quiet">{item.amount} €</span>
                <button disabled={sent['label/' + item.id]} onClick={() => sendLabel(item)}>
                  {sent['label/' + item.id] ? 'Label sent' : 'Send label'}
                </button>
              </li>
            ))}
          </ul>
        </section>
      ))}
    </main>
  )
}
`,
}

/**
 * Draws one bar for each item that list_deals gives back, with title as its label and amount as
 * its length, and changes nothing. In recharts a vertical layout means lying bars, so the number
 * axis has to be X and the category axis Y; with the types swapped the bars would not fit their
 * scales. Both axes share one object for their looks, and the width of 110 leaves room for the
 * labels. While the answer is under way the card is empty; a failure puts its message there
 * instead of the chart. The colours are CSS variables, so they follow the page's theme.
 */
const dealsByStage: Files = {
  'styles.css': styles,
  'use-answer.js': useAnswer,
  'app.jsx': source`
import { Bar, BarChart, ResponsiveContainer, XAxis, YAxis } from 'recharts'
import { useAnswer } from './use-answer.js'

export default function App() {
  const { answer, error } = useAnswer('list_deals', { open: true })
  const axis = { tickLine: false, axisLine: false, tick: { fill: 'var(--muted-foreground)', fontSize: 12 } }
  return (
    <main>
      <h1>Deals by stage</h1>
      <section className="card">
        {error && <p className="quiet">{error}</p>}
        {answer && (
          <ResponsiveContainer width="100%" height={240}>
            <BarChart data={answer.items} layout="vertical" margin={{ left: 24 }}>
              <XAxis type="number" {...axis} />
              <YAxis type="category" dataKey="title" width={110} {...axis} />
              <Bar dataKey="amount" fill="var(--chart-3)" radius={[0, 6, 6, 0]} isAnimationActive={false} />
            </BarChart>
          </ResponsiveContainer>
        )}
      </section>
    </main>
  )
}
`,
}

/**
 * Ticks show at once and are stored afterwards. toggle writes the whole map under 'packed'; if
 * that fails, it puts back the map from before the click and shows the message, which the next
 * success clears. From an empty map, ticking Tape gives { Tape: true } and "1 of 6"; a failure
 * returns to "0 of 6". Unticking stores false instead of removing the key, so the count looks at
 * values, not keys. The text of a thing is its key, so rewording one loses its tick. Boolean()
 * keeps the checkbox controlled for things that were never touched.
 */
const packingList: Files = {
  'styles.css': styles,
  'app.jsx': source`
import { Package } from 'lucide-react'
import { useEffect, useState } from 'react'
import { personal } from 'orvel'

const THINGS = ['Camera and both lenses', 'Grey card', 'Batteries, charged', 'Steamer', 'Green parka, size L', 'Tape']

export default function App() {
  const [packed, setPacked] = useState({})
  const [error, setError] = useState('')
  useEffect(() => {
    personal.get('packed').then((stored) => stored && setPacked(stored), () => {})
  }, [])
  function toggle(thing) {
    const next = { ...packed, [thing]: !packed[thing] }
    setPacked(next)
    personal.set('packed', next).then(
      () => setError(''),
      ({ message }) => {
        setPacked(packed)
        setError(message)
      },
    )
  }
  const count = THINGS.filter((thing) => packed[thing]).length
  return (
    <main style={{ maxWidth: 480 }}>
      <header className="row">
        <h1>Packing list</h1>
        <Package size={18} color="var(--muted-foreground)" />
        <span className="quiet">{count} of {THINGS.length}</span>
      </header>
      <ul className="card">
        {THINGS.map((thing) => (
          <li key={thing}>
            <label className="row" style={{ flexDirection: 'row-reverse' }}>
              <span style={{ flex: 1 }}>{thing}</span>
              <input type="checkbox" checked={Boolean(packed[thing])} onChange={() => toggle(thing)} />
            </label>
          </li>
        ))}
      </ul>
      {error && <p className="quiet" role="alert">{error}</p>}
    </main>
  )
}
`,
}

/**
 * Counts down by the reader's own clock, without asking any service. Months start at 0, so BEGIN
 * is 2 January at 09:00 local time in the year after the current one, worked out once when the
 * module loads. Opened on 31 December at 20:00, it shows 4 + 24 + 9 = 37. Hours are rounded up, so
 * 90 minutes left read as 2. The timer renews the time each minute, which keeps the figure at most
 * about a minute behind, and the effect's cleanup stops it when the canvas goes away.
 */
const saleCountdown: Files = {
  'styles.css': styles,
  'app.jsx': source`
import { useEffect, useState } from 'react'

const BEGIN = new Date(new Date().getFullYear() + 1, 0, 2, 9)

export default function App() {
  const [now, setNow] = useState(Date.now())
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 60000)
    return () => clearInterval(timer)
  }, [])
  return (
    <main>
      <div className="card figure"><span className="quiet">Hours until the winter sale</span><strong>{Math.ceil((BEGIN - now) / 3600000)}</strong></div>
    </main>
  )
}
`,
}

/**
 * The property names are what other code uses to pick a canvas, so renaming a constant here
 * renames its key as well. weekChart is not among them and has an export of its own. Each entry is
 * a complete set of files: the local imports in an app.jsx must match the file names beside it,
 * and the shared styles and hook are put in by reference, so a change to either reaches every
 * canvas that lists it.
 */
export const canvasSources = { returnsBoard, dealsByStage, packingList, saleCountdown }
