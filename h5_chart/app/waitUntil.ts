import { watch } from 'vue'

/** Waits until `condition` returns true. It must depend on reactive data, such as stores. */
export async function waitUntil(condition: () => boolean): Promise<void> {
  if (!condition()) await new Promise<void>((done) => watch(condition, () => done(), { once: true }))
}
