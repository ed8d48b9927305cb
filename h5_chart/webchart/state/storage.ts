/** How the engine stores what it keeps for the user: through the app, which sees to it that the phone has it at the next start. */
import { page } from '../vocabulary/page'

export function store(key: string, value: object): void {
  if (page.writeStorage) page.writeStorage(key, value)
  else localStorage.setItem(key, JSON.stringify(value))
}
