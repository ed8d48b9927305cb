/** Every REST call of the page. */
import { createOrder } from './newOrder'
import { quotesApi } from './quotesApi'
import { tradeApi } from './tradeApi'
import { uploadImage } from './upload'

export const api = { ...quotesApi, ...tradeApi, createOrder, upload: uploadImage }
