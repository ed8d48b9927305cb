/** Thrown when a service refuses a request. The client gets the message and the codes instead of a result. */
export class Refusal extends Error {
  constructor(
    message: string,
    /** Error code that tells the client the reason. */
    readonly subCode = '400',
    /** HTTP status. It is 200 for business errors, as in the real services. */
    readonly status = 200,
  ) {
    super(message)
  }
}
