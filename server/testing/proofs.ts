import type { Proof } from './proof'

/** The proofs of all apps that have one, sorted by name. */
export const proofs = Object.values(
  import.meta.glob<Proof<any>>('../modules/*/proof.ts', { eager: true, import: 'default' }),
)
