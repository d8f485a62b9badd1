import { say, type ServerText } from './texts'

/** One text for each wrong field. */
export type FieldErrors = Record<string, ServerText>

/** Ends a request with an answer that says what is wrong. Nothing that the request has stored is kept. */
export class Refusal extends Error {
  constructor(
    readonly status: 400 | 401 | 403 | 404 | 409 | 413 | 422 | 429 | 502 | 503,
    readonly text: ServerText,
    readonly errors?: FieldErrors,
    readonly extra?: object,
  ) {
    super(typeof text === 'string' ? text : say('en', text))
  }
}

export const faultsOfNegatives = <Name extends string>(values: { [K in Name]?: number | null }, names: Name[]) =>
  Object.fromEntries(names.filter(name => (values[name] ?? 0) < 0).map(name => [name, 'not_negative'])) as FieldErrors

/** The result, or undefined if it was refused. Any other failure, such as one of the database, is thrown on. */
export const unlessRefused = <T>(asked: Promise<T>): Promise<T | undefined> =>
  asked.catch(refusal => {
    if (refusal instanceof Refusal) return undefined
    throw refusal
  })

/** The record that a field refers to. A record that the caller cannot open counts as missing. */
export const namedIn = async <T>(field: string, asked: Promise<T>) => {
  const found = await unlessRefused(asked)
  if (!found) throw invalid({ [field]: 'missing_record' })
  return found
}

export const notFound = () => new Refusal(404, 'not_found')
export const forbidden = () => new Refusal(403, 'forbidden')
export const invalid = (errors: FieldErrors, text: Refusal['text'] = 'invalid') => new Refusal(422, text, errors)

/** For `catch`: collects the errors of several refusals, so that a form shows all wrong fields at once. */
export const collecting = (errors: FieldErrors) => (refusal: unknown) => {
  if (!(refusal instanceof Refusal && refusal.errors)) throw refusal
  Object.assign(errors, refusal.errors)
  return undefined
}
