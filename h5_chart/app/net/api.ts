/** Every REST call of the page but that for a new order, which goes out through `stores/newOrder.ts` alone. */
import { quotesApi } from './quotesApi'
import { tradeApi } from './tradeApi'
import { uploadImage } from './upload'

export const api = { ...quotesApi, ...tradeApi, upload: uploadImage }
