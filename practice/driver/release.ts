/** Serves a release of the practice driver, as its project would publish it: one archive and its checksum. */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { copyFileSync, chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

export interface PracticeRelease {
  /** The address under which its files lie. */
  readonly url: string
  close(): void
}

export async function serveDriverRelease(program: string, asset: string): Promise<PracticeRelease> {
  const archive = packDriver(program, 'cua-driver-0.28.1/cua-driver')
  const digest = createHash('sha256').update(archive).digest('hex')
  const files: Record<string, Buffer> = {
    '/checksums.txt': Buffer.from(`${digest}  ${asset}\n`),
    [`/${asset}`]: archive,
  }
  const server = createServer(({ url = '' }, response) => {
    const file = files[url]
    response.writeHead(file ? 200 : 404).end(file)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

/** The program at a place in a compressed archive. */
export function packDriver(program: string, place: string): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'practice-driver-'))
  try {
    const file = join(folder, 'files', place)
    mkdirSync(dirname(file), { recursive: true })
    copyFileSync(program, file)
    chmodSync(file, 0o755)
    const archive = join(folder, 'archive.tar.gz')
    execFileSync('tar', ['-czf', archive, '-C', join(folder, 'files'), '.'])
    return readFileSync(archive)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
