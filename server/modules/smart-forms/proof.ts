/*
 * Opens the form summary with the form id that it requires.
 */
import { defineProof } from '../../testing/proof'

export default defineProof({
  openings: [[/sfs\/reports\/form-summary/, 'form_id=1']],
})
