/** Who may sign in at the stand-in, and the trading accounts they can bind. All of it is made up. */
export interface Account {
  readonly id: number
  readonly bindId: string
  readonly token: string
  readonly name: string
  /** 1 for real money. */
  readonly type: 1 | 2
  /** May look, not trade. */
  readonly isInvestor: boolean
  readonly depositCurrency: string
}

export interface User {
  readonly uid: string
  readonly token: string
  readonly nickname: string
  readonly isVerified: boolean
  readonly accounts: readonly Account[]
  /** Owns charts with patterns and profiles that the page has in no menu. */
  readonly hasSpecialCharts?: boolean
}

/** Tokens look like real ones: with characters that need care in an address. */
const tokenFor = (owner: string) => Buffer.from(`stand-in?>${owner}`).toString('base64')

const account = (id: number, name: string, type: 1 | 2, isInvestor = false): Account => ({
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
    accounts: [account(880_001, 'Live', 1), account(880_002, 'Demo', 2), account(880_003, 'Read only', 1, true)],
  },
  {
    uid: '10002',
    token: tokenFor('user 10002'),
    nickname: 'Jonas',
    isVerified: false,
    accounts: [account(880_101, 'Live', 1)],
  },
  {
    uid: '10003',
    token: tokenFor('user 10003'),
    nickname: 'Petra',
    isVerified: true,
    accounts: [account(880_201, 'Demo', 2)],
    hasSpecialCharts: true,
  },
]

export const findAccount = (fits: (account: Account) => boolean) => {
  for (const user of users) {
    const account = user.accounts.find(fits)
    if (account) return { user, account }
  }
}
