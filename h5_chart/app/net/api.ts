/** Every REST call of the page. */
import { sendOrder } from '../chart/orders'
import { quotesApi } from './quotesApi'
import { tradeApi } from './tradeApi'
import { uploadImage } from './upload'

export const api = { ...quotesApi, ...tradeApi, createOrder: sendOrder, upload: uploadImage }
