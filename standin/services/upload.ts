/** Stores the pictures that users share, and serves them at "/img/", together with the brand's pictures. */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Refusal } from '../refusal'
import { brandPictures } from './brandPictures'

const mediaTypes: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
}
const pictureName = new RegExp(`^[\\da-f]{32}\\.(${Object.keys(mediaTypes).join('|')})$`)

/** The fields of the upload form in the required order, each with a pattern for its values. The file has no pattern. */
const formFields: readonly (readonly [string, RegExp | null])[] = [
  ['env', /^[0-4]$/],
  ['file', null],
  ['keepName', /^true$/],
  ['mediaType', /^1$/],
  ['productType', /^26$/],
]

export class PictureStore {
  private readonly inMemory = new Map<string, Buffer>()

  constructor(private readonly folder?: string) {}

  /** Stores the picture of a multipart form, and returns the path of its URL. */
  async save(contentType: string, body: Buffer): Promise<string> {
    const form = await new Response(new Uint8Array(body), { headers: { 'Content-Type': contentType } })
      .formData()
      .catch(() => {
        throw new Refusal('The upload is no multipart form.')
      })
    const entries = [...form]
    const isValid = formFields.every(([name, pattern], i) => {
      const [entryName, value] = entries[i] ?? []
      return (
        entryName === name && (pattern ? typeof value === 'string' && pattern.test(value) : typeof value === 'object')
      )
    })
    const file = form.get('file')
    if (!isValid || entries.length !== formFields.length || !(file instanceof File)) {
      throw new Refusal(`The form needs ${formFields.map(([name]) => name).join(', ')}, in this order.`)
    }
    if (!pictureName.test(file.name)) throw new Refusal('The picture needs a name of 32 hexadecimal digits.')
    const picture = Buffer.from(await file.arrayBuffer())
    if (this.folder) {
      await mkdir(this.folder, { recursive: true })
      await writeFile(join(this.folder, file.name), picture)
    } else {
      this.inMemory.set(file.name, picture)
    }
    return `/img/${file.name}`
  }

  async find(path: string): Promise<{ type: string; content: Buffer } | undefined> {
    const name = path.replace(/^\/img\//, '')
    const brandPicture = brandPictures[name]
    if (brandPicture) return { type: 'image/svg+xml', content: Buffer.from(brandPicture) }
    const [, extension] = pictureName.exec(name) ?? []
    if (!extension) return undefined
    const content = this.folder
      ? await readFile(join(this.folder, name)).catch(() => undefined)
      : this.inMemory.get(name)
    return content && { type: mediaTypes[extension], content }
  }
}
