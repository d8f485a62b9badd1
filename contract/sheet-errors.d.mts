/**
 * Gives TypeScript the types of the plain JavaScript in `sheet-errors.mjs`.
 */
export function isCellError(cell: unknown): boolean
export function tellingErrors(file: Uint8Array): Uint8Array
