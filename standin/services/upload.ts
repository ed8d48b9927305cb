/** Takes the pictures that users share, and serves them under "/img/", beside those of the brand. */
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

/** The form's fields in their order, each with the values that the service takes. */
const formFields: readonly (readonly [string, RegExp | null])[] = [
  ['env', /^[0-4]$/],
  ['file', null],
  ['keepName', /^true$/],
  ['mediaType', /^1$/],
  ['productType', /^26$/],
]

export class Pictures {
  private readonly inMemory = new Map<string, Buffer>()

  constructor(private readonly folder?: string) {}

  /** Stores the picture of a multipart form and gives its path. */
  async take(contentType: string, body: Buffer): Promise<string> {
    const form = await new Response(new Uint8Array(body), { headers: { 'Content-Type': contentType } })
      .formData()
      .catch(() => {
        throw new Refusal('The upload is no multipart form.')
      })
    const entries = [...form]
    const fits = formFields.every(([name, values], i) => {
      const [givenName, value] = entries[i] ?? []
      return (
        givenName === name && (values ? typeof value === 'string' && values.test(value) : typeof value === 'object')
      )
    })
    const file = form.get('file')
    if (!fits || entries.length !== formFields.length || !(file instanceof File)) {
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
    const brand = brandPictures[name]
    if (brand) return { type: 'image/svg+xml', content: Buffer.from(brand) }
    const [, ending] = pictureName.exec(name) ?? []
    if (!ending) return undefined
    const content = this.folder
      ? await readFile(join(this.folder, name)).catch(() => undefined)
      : this.inMemory.get(name)
    return content && { type: mediaTypes[ending], content }
  }
}
