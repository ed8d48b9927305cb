/** Calls for the profile of a user and for a trading account. */
import { number, readFields, text } from '../fields'
import { Refusal } from '../refusal'
import { type Calls, requireAccount, requireUser } from './calls'

export const accountCalls: Calls = {
  'GET /customer/user/getUserById': (call) => {
    const { user } = requireUser(call)
    if (readFields(call.query, { id: text }).id !== user.uid) throw new Refusal('This is another user.')
    return { id: user.uid, nickname: user.nickname, avatar: '' }
  },

  'GET /customer/user/getAuthList': (call) => {
    const { user } = requireUser(call)
    const { userId } = readFields(call.query, { userId: text }, { productId: text })
    if (userId !== user.uid) throw new Refusal('This is another user.')
    return [{ authStatus: user.isVerified ? 2 : 0 }]
  },

  'GET /account/account': (call) => {
    const { accountId } = readFields(call.query, { accountId: number })
    const { id, name, type, isInvestor, depositCurrency } = requireAccount(call, accountId)
    return { accountId: id, name, type, isInvestor, depositCurrency }
  },
}
