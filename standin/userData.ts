/**
 * Stores what the services keep for each user, such as periods, settings, saved charts and orders. Everything is in one
 * file. Each save replaces the whole file, so that a crash while writing doesn't damage the stored data.
 */
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs'
import { rename, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { getOrCreate } from './getOrCreate'
import type { UserData } from './records'

export class UserStore {
  private readonly dataByUser = new Map<string, UserData>()
  private lastWrite: Promise<void> = Promise.resolve()
  private isWriteQueued = false

  /** Without a `file`, the data stays in memory. `createData` returns the data of a new user. */
  constructor(
    private readonly file: string | undefined,
    private readonly createData: (uid: string) => UserData,
  ) {
    if (!file) return
    mkdirSync(dirname(file), { recursive: true })
    // A file from an earlier version of the stand-in may lack newer fields.
    for (const [uid, data] of Object.entries(readUsers(file))) this.dataByUser.set(uid, { ...createData(uid), ...data })
  }

  dataOf(uid: string): UserData {
    return getOrCreate(this.dataByUser, uid, () => this.createData(uid))
  }

  all = (): readonly UserData[] => [...this.dataByUser.values()]

  /** Writes the data to the file. Resolves when the file contains all changes made so far. */
  save(): Promise<void> {
    const { file } = this
    if (!file || this.isWriteQueued) return this.lastWrite
    this.isWriteQueued = true
    const write = async () => {
      this.isWriteQueued = false
      await writeFile(`${file}.new`, JSON.stringify(Object.fromEntries(this.dataByUser)))
      await rename(`${file}.new`, file)
    }
    this.lastWrite = this.lastWrite.then(write, write)
    return this.lastWrite
  }
}

function readUsers(file: string): Record<string, Partial<UserData>> {
  if (!existsSync(file)) return {}
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    renameSync(file, `${file}.unreadable`)
    console.error(`Renamed ${file} to ${file}.unreadable, because it can't be read: ${error}`)
    return {}
  }
}
