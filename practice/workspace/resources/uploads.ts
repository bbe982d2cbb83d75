import { get, post, publicGet, Refusal, Reply } from '../http/call'
import type { UploadedFile } from '../http/call'
import { requireCompany } from '../people/people'
import { storeUpload, uploads } from '../talks/uploads'
import type { World } from '../world'

function fileReply(file: UploadedFile | undefined): Reply {
  if (!file) throw new Refusal(404, 'There is no such file.')
  return new Reply(200, file.bytes, {
    'Content-Type': file.type || 'application/octet-stream',
    'X-Content-Type-Options': 'nosniff',
  })
}

/** Pages call each picture of a canvas's element the same. */
const numbered = (file: UploadedFile, world: World): UploadedFile => ({
  ...file,
  name: file.name.replace(/^canvas-selection(?=\.)/, `$&-${world.now().getTime()}`),
})

export const uploadCalls = [
  post('/upload/chat', (context) => {
    const folder = `chat/${requireCompany(context)}`
    return {
      keys: context.files.map((file) => storeUpload(context.world, folder, numbered(file, context.world))),
    }
  }),

  /** Only for members of the workspace in which it was attached. */
  get('/files/*key', (context) => {
    const key = context.params.key ?? ''
    if (!key.startsWith(`chat/${requireCompany(context)}/`)) throw new Refusal(404, 'There is no such file.')
    return fileReply(uploads(context.world).get(key))
  }),

  /** Pictures are loaded by the page's image elements, which carry no token. */
  publicGet('/images/*key', ({ world, params }) => {
    const key = params.key ?? ''
    return fileReply(key.startsWith('pictures/') ? uploads(world).get(key) : undefined)
  }),
]
