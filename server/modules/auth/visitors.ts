import type { Context } from '../../core/context'
import { post, type Endpoint } from '../../core/endpoint'
import { storeOnce } from '../../core/once'
import { requireRoom } from '../files/storage'
import { countVisit } from './attempts'
import { requireCaptcha } from './captcha'

/**
 * An endpoint for forms of people without a login. They send a solved captcha in `recaptcha`, also from the phone app.
 * Members need none.
 */
export const postByVisitors = (path: string, answer: Endpoint['answer'], options?: Pick<Endpoint, 'largestBody'>) =>
  post(
    path,
    async (context: Context) => {
      if (!context.member) {
        await requireCaptcha(context)
        await countVisit(context)
        await requireRoom(context, 0)
      }
      return storeOnce(context, answer)
    },
    { for: 'anyone', ownTransactions: true, ...options },
  )
