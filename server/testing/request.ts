/** Runs what an endpoint of this company would do: in its transaction, and then what follows the storing. */
export { inBackground as inRequest } from '../core/context'
