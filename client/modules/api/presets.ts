/*
 * Builds ready-made providers, each a picture and a record to start from, with one header whose
 * value the user still has to fill in.
 */
import { absoluteUrl } from '@/core/helpers/page'

const provider = (key: string, name: string, base_url: string, header: string) => ({
  picture: absoluteUrl(`/assets/img/modules/apis/providers/${key}.png`),
  record: { name, base_url, headers: [{ key: header, value: 'ENTER YOUR API KEY' }], params: [], is_preset: true },
})

export const providerPresets = [
  provider('qoyod', 'Qoyod', 'https://www.qoyod.com/api/2.0', 'API-KEY'),
  provider('daftra', 'Daftra', 'https://YOUR_DOMAIN.daftra.com/api2', 'APIKEY'),
]
