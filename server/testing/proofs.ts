import type { Proof } from './proof'

/** Of all apps that have one, in the order of their names. */
export const proofs = Object.values(
  import.meta.glob<Proof<any>>('../modules/*/proof.ts', { eager: true, import: 'default' }),
)
