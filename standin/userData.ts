/**
 * What users keep on the server: periods, settings, templates, saved charts, favourites and orders. It lives in one file,
 * which is replaced as a whole, so that a crash in the middle of writing loses nothing.
 */
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs'
import { rename, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { remembered } from './getOrCreate'
import type { UserData } from './records'

export class UserStore {
  private readonly users = new Map<string, UserData>()
  private writing: Promise<void> = Promise.resolve()
  private isWaiting = false

  /** Without a file everything is kept in memory. `fresh` makes the data of a user who comes for the first time. */
  constructor(
    private readonly file: string | undefined,
    private readonly fresh: (uid: string) => UserData,
  ) {
    if (!file) return
    mkdirSync(dirname(file), { recursive: true })
    // A file from an earlier day may lack what users have by now.
    for (const [uid, data] of Object.entries(readUsers(file))) this.users.set(uid, { ...fresh(uid), ...data })
  }

  of(uid: string): UserData {
    return remembered(this.users, uid, () => this.fresh(uid))
  }

  all = (): readonly UserData[] => [...this.users.values()]

  /** Settles once the file holds everything that has been changed so far. */
  save(): Promise<void> {
    const { file } = this
    if (!file || this.isWaiting) return this.writing
    this.isWaiting = true
    const write = async () => {
      this.isWaiting = false
      await writeFile(`${file}.new`, JSON.stringify(Object.fromEntries(this.users)))
      await rename(`${file}.new`, file)
    }
    this.writing = this.writing.then(write, write)
    return this.writing
  }
}

function readUsers(file: string): Record<string, Partial<UserData>> {
  if (!existsSync(file)) return {}
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    renameSync(file, `${file}.unreadable`)
    console.error(`${file} can't be read and was set aside as ${file}.unreadable: ${error}`)
    return {}
  }
}
