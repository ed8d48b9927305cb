/** The image upload. */
import { env, pageSettings } from '../../env'
import { t } from '../locales/translator'
import { randomHex32 } from '../storage'
import { ApiError, ClientKind, createClient } from './client'

const client = createClient(ClientKind.CUSTOM, () => pageSettings.uploadApi || env.tlApi)
const environments = ['dev', 'test', 'stage', 'prod']
const productType = 26

/** Stores an image under a new name and answers its address. */
export async function uploadImage(file: File | Blob, mediaType: number): Promise<{ url: string }> {
  const name = file instanceof File && file.name ? file.name.split('.').pop() : file.type.split('/')[1]
  const renamed = new File([file], `${randomHex32()}${name ? `.${name}` : ''}`, { type: file.type })
  const form = new FormData()
  form.append('env', String(environments.indexOf(env.mode) + 1))
  form.append('file', renamed)
  form.append('keepName', 'true')
  form.append('mediaType', String(mediaType))
  form.append('productType', String(productType))
  const path = await client.post<string>('/upload/file', form)
  if (!path) throw new ApiError('Error', '', t('chart.uploadErrorMessage'))
  return { url: (pageSettings.imageHost || env.tlApi) + path }
}
