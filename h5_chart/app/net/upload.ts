/** Uploads images. */
import { env, pageSettings } from '../../env'
import { t } from '../locales/translator'
import { randomHex32 } from '../storage'
import { ApiError, ClientKind, createClient } from './client'

const client = createClient(ClientKind.CUSTOM, () => pageSettings.uploadApi || env.tlApi)
/**
 * The order matters: the service gets the position plus one, so `dev` is sent as 1 and `prod` as
 * 4.
 */
const environments = ['dev', 'test', 'stage', 'prod']
const productType = 26

function extensionOf(file: File | Blob): string | undefined {
  // A plain `Blob` has no name, so its type decides: `image/png` gives `png`. With an empty type
  // the result is undefined, and the new name has no extension.
  if (file instanceof File && file.name) return file.name.split('.').pop()
  return file.type.split('/')[1]
}

/** Stores an image under a new name, and returns its URL. */
export async function uploadImage(file: File | Blob, mediaType: number): Promise<{ url: string }> {
  const extension = extensionOf(file)
  const newName = extension ? `${randomHex32()}.${extension}` : randomHex32()
  const renamedFile = new File([file], newName, { type: file.type })

  const form = new FormData()
  form.append('env', String(environments.indexOf(env.mode) + 1))
  form.append('file', renamedFile)
  form.append('keepName', 'true')
  form.append('mediaType', String(mediaType))
  form.append('productType', String(productType))

  const imagePath = await client.post<string>('/upload/file', form)
  // A response without a path counts as a failure. Otherwise the caller would get the address of
  // the host alone as the image's URL.
  if (!imagePath) throw new ApiError('Error', '', t('chart.uploadErrorMessage'))
  return { url: (pageSettings.imageHost || env.tlApi) + imagePath }
}
