#!/usr/bin/env node
/**
 * Stands in for the computer-use driver: a desktop of three apps, kept in a file. As "daemon" it runs until it
 * is told to end or its host has gone; as "mcp" it offers its tools on the standard streams.
 *
 * Every tool takes a `fault`, which happens once: "exit" ends the tool server, "daemon" ends the daemon,
 * "error" is answered as a protocol error, "silence" is never answered.
 */
const { existsSync, readFileSync, writeFileSync } = require('node:fs')
const { createInterface } = require('node:readline')

const VERSION = process.env.CUA_PRACTICE_VERSION || '0.28.1'
const [role] = process.argv.slice(2)
/**
 * The path of the desktop's file, and the daemon's process id. sdk.mjs gives both to the tool
 * server through `connection.mcp`, and only the path to the daemon.
 */
const { CUA_DESKTOP = '', CUA_DAEMON = '' } = process.env

/**
 * `texts` is keyed by process id. Terminal has no entry, so reading its window gives null. `calls`
 * keeps each tool call, and `faults` those that have already happened.
 */
const newDesktop = {
  apps: [
    { pid: 4101, bundle_id: 'example.calculator', name: 'Calculator', active: false, running: true },
    { pid: 4102, bundle_id: 'example.notes', name: 'Notes', active: true, running: true },
    { pid: 4103, bundle_id: 'com.apple.Terminal', name: 'Terminal', active: false, running: true },
  ],
  texts: { 4101: '0', 4102: '' },
  calls: [],
  faults: [],
}

/**
 * The file is read anew for each call, since the daemon and the tool servers are processes of
 * their own and share nothing else.
 */
const read = () => JSON.parse(readFileSync(CUA_DESKTOP, 'utf8'))
const write = (desktop) => writeFileSync(CUA_DESKTOP, JSON.stringify(desktop))

/**
 * The window's id follows from the process: 4101 has window 41010.
 */
const windowOf = ({ pid, name }) => ({ window_id: pid * 10, pid, title: name })

const object = (properties, required = []) => ({ type: 'object', properties, required })
const target = { pid: { type: 'integer' }, window_id: { type: 'integer' } }

/**
 * Each `run` takes the arguments and the desktop, and gives the structured answer. It may change
 * the desktop in place; `callTool` writes it back.
 */
const tools = {
  list_apps: {
    description: 'Lists the running apps.',
    inputSchema: object({}),
    run: (_, { apps }) => ({ apps }),
  },
  list_windows: {
    description: 'Lists the open windows with the process of each.',
    inputSchema: object({}),
    run: (_, { apps }) => ({ windows: apps.map(windowOf) }),
  },
  get_window_state: {
    description: 'Reads what a window shows.',
    inputSchema: object(target, ['pid']),
    run: ({ pid }, { texts }) => ({ text: texts[pid] ?? null }),
  },
  click: {
    description: 'Clicks into a window.',
    inputSchema: object({ ...target, x: { type: 'number' }, y: { type: 'number' } }),
    run: () => ({ clicked: true }),
  },
  type_text: {
    description: 'Types text into a window.',
    inputSchema: object({ ...target, text: { type: 'string' } }, ['text']),
    // Without a `pid` the text goes to Notes. Typing is added at the end, so `5` typed into a
    // fresh Calculator makes `05`.
    run({ pid = 4102, text }, { texts }) {
      texts[pid] = `${texts[pid] ?? ''}${text}`
      return { typed: text }
    },
  },
  health_report: {
    description: 'Checks whether the driver can work.',
    inputSchema: object({ include: { type: 'array', items: { type: 'string' } } }),
    run: () => ({ checks: [{ name: 'bundle_identity', status: 'pass' }] }),
  },
}

/**
 * One message to a line, which both the host's line reader and the daemon's version line depend
 * on.
 */
const say = (message) => process.stdout.write(`${JSON.stringify(message)}\n`)

function callTool(id, name, args) {
  const desktop = read()
  const { fault } = args
  // A fault is remembered by tool and kind together: after `click exit` has happened, `type_text
  // exit` can still happen once.
  const isDue = fault && !desktop.faults.includes(`${name} ${fault}`)
  desktop.calls.push({ name, arguments: args })
  if (isDue) desktop.faults.push(`${name} ${fault}`)
  // Written before the fault strikes, because `exit` ends this process here. The next tool server
  // then finds the fault noted and carries the same call out.
  write(desktop)
  if (isDue && fault === 'exit') process.exit(3)
  // The caller gets no answer to this call, as with `exit` and `silence`.
  if (isDue && fault === 'daemon') return process.kill(Number(CUA_DAEMON), 'SIGKILL')
  if (isDue && fault === 'error')
    return say({ id, error: { code: -32050, message: 'The desktop is locked' } })
  if (isDue && fault === 'silence') return undefined

  const tool = tools[name]
  // An unknown tool is a result marked as an error, whereas an unknown method is answered with a
  // protocol error.
  if (!tool) return say({ id, result: { content: [text(`Unknown tool ${name}`)], isError: true } })
  const structuredContent = tool.run(args, desktop)
  // The second write keeps what the tool itself changed, such as typed text.
  write(desktop)
  return say({ id, result: { content: [text(JSON.stringify(structuredContent))], structuredContent } })
}

const text = (words) => ({ type: 'text', text: words })

/**
 * A message without an `id` is a notification, and gets no answer when its method is unknown.
 */
function answer({ id, method, params }) {
  if (method === 'initialize')
    say({
      id,
      result: {
        protocolVersion: params.protocolVersion,
        capabilities: { tools: {} },
        serverInfo: { name: 'practice-driver' },
      },
    })
  else if (method === 'tools/list')
    say({
      id,
      result: {
        tools: Object.entries(tools).map(([name, { description, inputSchema }]) => ({
          name,
          description,
          inputSchema,
        })),
      },
    })
  else if (method === 'tools/call') callTool(id, params.name, params.arguments)
  else if (id !== undefined) say({ id, error: { code: -32601, message: `No method ${method}` } })
}

if (role === 'daemon') {
  // An existing file is kept, so a daemon that is started again goes on with the same texts, calls
  // and past faults.
  if (!existsSync(CUA_DESKTOP)) write(newDesktop)
  // This line tells the host that the daemon is up: `start` in sdk.mjs waits for it and reads the
  // version from it.
  say({ version: VERSION })
  // The host holds the other end of this pipe. When the host goes, the input ends and the daemon
  // with it.
  process.stdin.resume().once('end', () => process.exit(0))
} else if (role === 'mcp') {
  createInterface(process.stdin).on('line', (line) => answer(JSON.parse(line)))
} else if (role !== 'telemetry') {
  console.error('Usage: cua-driver daemon | mcp | telemetry disable')
  process.exitCode = 2
}
