/** Runs work as a request of this company would: in its transaction, followed by what waits for the commit. */
export { inBackground as inRequest } from '../core/context'
