/*
 * Supplies the random steps with which a proof trades: opening and changing boxes, moving money
 * through them, and shifting the dates of purchases and invoices. Steps that need a box, purchase
 * or invoice take one made earlier.
 */
import { defineProof } from '../../testing/proof'

/** Boxes with foreign money, what goes in and out of them, and customers' advances. */
export default defineProof({
  paths: { boxes: 'modules/common/resources/treasuries' },
  trade: ({ made, send, on, pick, chance, figure, date }) => {
    // Dollars are listed twice, so they come up in about half of the picks.
    const currency = () => pick(['USD', 'USD', 'JOD', 'EGP'])
    // Gives undefined while no picked box has an account.
    const accountOfBox = () => pick([...made.boxes.values()])?.account?.code
    // About one movement in five uses the larger limit, so small and large sums mix.
    const through = ({ id: treasury_id }: { id: number }) => ({
      treasury_id,
      amount: figure(chance(0.2) ? 2000 : 200),
      paid_at: date(),
    })
    return [
      () =>
        send('post', 'boxes', [], {
          name: 'Box',
          currency: currency(),
          opening_balance: pick([0, figure(500)]),
          opening_balance_date: date(),
        }),
      on('boxes', ({ id }) =>
        send(
          'put',
          'boxes',
          [id],
          pick<object>([{ name: 'Safe' }, { currency: currency() }, { opening_balance_date: date() }]),
        ),
      ),
      on('boxes', box =>
        send('post', 'revenues', [], { ...through(box), name: pick(['Buyer A', 'Buyer B', 'Nobody']) }),
      ),
      on('boxes', box =>
        send('post', 'revenues', [], { ...through(box), name: pick(['Buyer A', 'Buyer B', 'Nobody']) }),
      ),
      on('boxes', box => send('post', 'expenses', [], through(box))),
      on('boxes', box => send('post', 'expenses', [], { ...through(box), ga_account_code: accountOfBox() })),
      on('purchases', ({ id }) => send('put', 'purchases', [id], { start_date: date() })),
      on('invoices', ({ id }) => send('post', 'invoices', [id], { invoice_date: date() })),
    ]
  },
})
