/**
 * Real git repositories behind HTTPS on loopback, for desktop hosts that clone and push. Git trusts their certificate
 * through a program of its name that stands first on the search path of those hosts.
 */
import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { accessSync, constants, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'

import { runGit } from './git-objects'

const USER = 'x-access-token'

export interface GitRemotes {
  /** The search path of hosts that work here. */
  readonly searchPath: string
  /** An empty repository. `onPush` is waited for before whoever pushes hears of the outcome. */
  create(name: string, onPush: () => Promise<void>): Promise<GitRemote>
  close(): void
}

export interface GitRemote {
  readonly folder: string
  readonly url: string
  readonly authenticatedUrl: string
}

/** None where git is not installed, and on Windows, which starts programs in another way. */
export function createGitRemotes(): GitRemotes | null {
  const path = process.env.PATH ?? ''
  const git = path
    .split(delimiter)
    .map((folder) => join(folder, 'git'))
    .find(isProgram)
  if (!git || process.platform === 'win32') return null
  // Everything lies below this one folder: certificate, wrapper program and repositories. `close`
  // can thus remove it all at once.
  const home = mkdtempSync(join(tmpdir(), 'orvel-practice-git-'))
  const certificate = join(home, 'certificate.pem')
  const programs = join(home, 'bin')
  mkdirSync(programs)
  // The wrapper calls git by the full path found above. By its bare name it would find itself, as
  // its own folder comes first in `searchPath`.
  const script = `#!/bin/sh\nGIT_SSL_CAINFO='${certificate}' exec '${git}' "$@"\n`
  writeFileSync(join(programs, 'git'), script, { mode: 0o755 })

  // One token serves all remotes made here; it becomes part of each `authenticatedUrl`.
  const token = randomBytes(24).toString('base64url')
  const listeners = new Map<string, () => Promise<void>>()

  async function listen() {
    const { generate } = await import('selfsigned')
    // The URLs name the host by its IP address, so that address has to be among the certificate's
    // alternative names, or git would refuse the connection.
    const { cert, private: key } = await generate([{ name: 'commonName', value: 'Orvel practice' }], {
      keyType: 'ec',
      extensions: [{ name: 'subjectAltName', altNames: [{ type: 7, ip: '127.0.0.1' }] }],
    })
    writeFileSync(certificate, cert)
    const server = createServer({ cert, key }, (request, response) => {
      const expected = `Basic ${Buffer.from(`${USER}:${token}`).toString('base64')}`
      // Git first asks without credentials. The 401 with its challenge makes it ask again with
      // those from the URL, or look for a user name when the URL has none.
      if (request.headers.authorization?.toLowerCase() === expected.toLowerCase())
        answer(home, request, response, listeners)
      else response.writeHead(401, { 'WWW-Authenticate': 'Basic realm="Orvel practice"' }).end()
    })
    // Port 0 lets the system choose a free one, which is known only once the server listens. A
    // failure to listen rejects instead of leaving the caller waiting.
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve))
    return server
  }
  /** Most tests never need it. */
  let server: ReturnType<typeof listen> | undefined

  return {
    searchPath: programs + delimiter + path,
    async create(name, onPush) {
      // The promise is kept, not the server, so that calls of `create` that overlap share one
      // server and one certificate.
      server ??= listen()
      const address = `127.0.0.1:${((await server).address() as AddressInfo).port}/${name}.git`
      const folder = join(home, `${name}.git`)
      await runGit(home, ['init', '--bare', '--initial-branch=main', folder])
      // The key is the path to which git posts a push. A clone or fetch posts to "git-upload-pack"
      // instead, finds no listener and is answered without a callback.
      listeners.set(`/${name}.git/git-receive-pack`, onPush)
      return {
        folder,
        url: `https://${address}`,
        authenticatedUrl: `https://${USER}:${token}@${address}`,
      }
    },
    close() {
      // Nothing has to be stopped when `create` was never called. Open connections are cut first,
      // because `close` on a server waits for those still in use.
      void server?.then((running) => {
        running.closeAllConnections()
        running.close()
      })
      rmSync(home, { recursive: true, force: true })
    },
  }
}

function isProgram(path: string): boolean {
  try {
    // `accessSync` tells its answer by throwing, also when nothing lies at the path, so the search
    // simply goes on to the next folder.
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** Has git's own server program answer the request. */
function answer(
  home: string,
  request: IncomingMessage,
  response: ServerResponse,
  listeners: Map<string, () => Promise<void>>,
): void {
  // The base only makes the request's path a full URL that can be parsed; its host is not used.
  const { pathname, searchParams } = new URL(request.url ?? '/', 'https://practice')
  const header = (name: string) => String(request.headers[name] ?? '')
  // `git http-backend` is a CGI program and takes the request from its environment. It joins
  // GIT_PROJECT_ROOT and PATH_INFO to find the repository. GIT_HTTP_EXPORT_ALL spares a marker
  // file in each one, and REMOTE_USER is what makes it accept pushes by default.
  const backend = spawn('git', ['http-backend'], {
    env: {
      PATH: process.env.PATH,
      GIT_PROJECT_ROOT: home,
      GIT_HTTP_EXPORT_ALL: '1',
      GIT_PROTOCOL: header('git-protocol'),
      REQUEST_METHOD: request.method,
      PATH_INFO: pathname,
      QUERY_STRING: searchParams.toString(),
      CONTENT_TYPE: header('content-type'),
      HTTP_CONTENT_ENCODING: header('content-encoding'),
      REMOTE_USER: USER,
    },
  })
  // Git may end before it has read the whole body. Without a handler, the broken pipe would be an
  // uncaught error and stop the process.
  request.pipe(backend.stdin.on('error', () => {})) // It may have heard enough.

  let head = Buffer.alloc(0)
  backend.stdout.on('data', (part: Buffer) => {
    if (response.headersSent) {
      response.write(part)
      return
    }
    // The header can arrive in several parts, so they are gathered until the empty line shows up.
    // Everything after it goes straight through.
    head = Buffer.concat([head, part])
    const end = head.indexOf('\r\n\r\n')
    if (end < 0) return
    const headers = head
      .toString('latin1', 0, end)
      .split('\r\n')
      .map((line) => line.split(': ') as [string, string])
    // CGI gives the status as a header: "Status: 404 Not Found" parses to 404. Without one the
    // answer is a success.
    const status = headers.find(([name]) => name === 'Status')?.[1]
    response.writeHead(status ? Number.parseInt(status, 10) : 200, Object.fromEntries(headers))
    // The four bytes skipped are the two line breaks that end the header; this part may already
    // hold the start of the body.
    response.write(head.subarray(end + 4))
  })
  backend.on('error', () => response.writeHead(500).end())
  // The response stays open until the listener has settled, so a push returns only when its
  // effects are in place. A listener that fails is logged, and the response still ends.
  backend.on('close', () => {
    void Promise.resolve(listeners.get(pathname)?.())
      .catch((failure) => console.error(failure))
      .then(() => response.end())
  })
}
