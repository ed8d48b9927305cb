import { watch } from 'vue'

/** Settles once it holds, by what the stores and other reactive records say. */
export async function until(holds: () => boolean): Promise<void> {
  if (!holds()) await new Promise<void>((done) => watch(holds, () => done(), { once: true }))
}
