/** The user service and the trading account. */
import { number, read, text } from '../fields'
import { Refusal } from '../refusal'
import { accountOf, type Calls, userOf } from './calls'

export const accountCalls: Calls = {
  'GET /customer/user/getUserById': (call) => {
    const { user } = userOf(call)
    if (read(call.query, { id: text }).id !== user.uid) throw new Refusal('This is another user.')
    return { id: user.uid, nickname: user.nickname, avatar: '' }
  },

  'GET /customer/user/getAuthList': (call) => {
    const { user } = userOf(call)
    const { userId } = read(call.query, { userId: text }, { productId: text })
    if (userId !== user.uid) throw new Refusal('This is another user.')
    return [{ authStatus: user.isVerified ? 2 : 0 }]
  },

  'GET /account/account': (call) => {
    const { accountId } = read(call.query, { accountId: number })
    const { id, name, type, isInvestor, depositCurrency } = accountOf(call, accountId)
    return { accountId: id, name, type, isInvestor, depositCurrency }
  },
}
