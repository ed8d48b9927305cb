/** A request that a service turns down: what the client gets instead of an answer. */
export class Refusal extends Error {
  constructor(
    message: string,
    /** The business code by which the client tells reasons apart. */
    readonly subCode = '400',
    /** A business failure answers with 200, like the real services. */
    readonly status = 200,
  ) {
    super(message)
  }
}
