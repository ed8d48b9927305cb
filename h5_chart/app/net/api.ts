/** Every REST call of the page. */
import { quotesApi } from './quotesApi'
import { tradeApi } from './tradeApi'
import { uploadImage } from './upload'

export const api = { ...quotesApi, ...tradeApi, upload: uploadImage }
