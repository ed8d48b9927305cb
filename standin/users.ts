/** The users who can sign in at the stand-in, and their trading accounts. All of them are invented. */
export interface Account {
  readonly id: number
  readonly bindId: string
  readonly token: string
  readonly name: string
  /** 1 for a live account with real money, 2 for a demo account. */
  readonly type: 1 | 2
  /** Whether the account is read-only: the user can look at it, but not trade. */
  readonly isInvestor: boolean
  readonly depositCurrency: string
}

export interface User {
  readonly uid: string
  readonly token: string
  readonly nickname: string
  readonly isVerified: boolean
  readonly accounts: readonly Account[]
  /** Whether the user has saved charts with indicators that no menu of the page offers. */
  readonly hasSpecialCharts?: boolean
}

/** Creates a token. Like real ones, it contains characters that have a special meaning in URLs. */
const tokenFor = (owner: string) => Buffer.from(`stand-in?>${owner}`).toString('base64')

const createAccount = (id: number, name: string, type: 1 | 2, isInvestor = false): Account => ({
  id,
  bindId: String(id - 800_000),
  token: tokenFor(`account ${id}`),
  name,
  type,
  isInvestor,
  depositCurrency: 'USD',
})

export const users: readonly User[] = [
  {
    uid: '10001',
    token: tokenFor('user 10001'),
    nickname: 'Mira',
    isVerified: true,
    accounts: [
      createAccount(880_001, 'Live', 1),
      createAccount(880_002, 'Demo', 2),
      createAccount(880_003, 'Read only', 1, true),
    ],
  },
  {
    uid: '10002',
    token: tokenFor('user 10002'),
    nickname: 'Jonas',
    isVerified: false,
    accounts: [createAccount(880_101, 'Live', 1)],
  },
  {
    uid: '10003',
    token: tokenFor('user 10003'),
    nickname: 'Petra',
    isVerified: true,
    accounts: [createAccount(880_201, 'Demo', 2)],
    hasSpecialCharts: true,
  },
]

export const findUserAndAccount = (matches: (account: Account) => boolean) => {
  for (const user of users) {
    const account = user.accounts.find(matches)
    if (account) return { user, account }
  }
}
