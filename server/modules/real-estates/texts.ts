import { choicesOf, saleTypeText, unitFields } from '@contract/real-estates'
import arabic from '../../../client/locales/ar/real_estates.json'
import arabicShared from '../../../client/locales/ar/shared.json'
import english from '../../../client/locales/en/real_estates.json'
import englishShared from '../../../client/locales/en/shared.json'
import { defineTexts, type Words } from '../../core/texts'

export const texts = defineTexts({
  only_left: ['Only {count} left', 'المتبقي {count} فقط'],
  contacts_kept: [
    'Only whoever entered this unit changes its contacts, or somebody with the right to',
    'لا يغيّر بيانات التواصل إلا من سجّل الوحدة أو من لديه الصلاحية',
  ],
  taken: [
    'This unit is sold, rented or reserved and cannot be deleted',
    'هذه الوحدة مباعة أو مؤجرة أو محجوزة ولا يمكن حذفها',
  ],
  let_then: [
    'This unit is let in that time. To rent it afterwards, please enter a subscription that begins later',
    'هذه الوحدة مؤجرة في تلك الفترة. لتأجيرها بعد ذلك يرجى إدخال اشتراك يبدأ لاحقًا',
  ],
  more_reserved: ['More of them are reserved for customers', 'المحجوز منها للعملاء أكثر من ذلك'],
  none_left: ['This unit is no longer available', 'هذه الوحدة لم تعد متاحة'],
})

const tables: Record<string, [Record<string, string>, Record<string, string>]> = {
  real_estates: [english, arabic],
  shared: [englishShared, arabicShared],
}

/** The text for a message key in both languages. Other texts, such as the number of a floor, are returned unchanged. */
const wordsOf = (key: string): Words => {
  const [namespace, name] = key.split('.')
  const [en, ar] = tables[namespace] ?? []
  return [en?.[name] ?? key, ar?.[name] ?? key]
}

/** The possible values of a field, with their names in both languages. */
export const choiceWords = (field: string): Record<string, Words> | undefined => {
  const choices = choicesOf(field)
  return choices && Object.fromEntries(choices.values.map(value => [value, wordsOf(choices.textOf(value))]))
}

/** How spreadsheets write "for sale" and "for rent". */
export const saleTypes: [sale: Words, rent: Words] = [wordsOf(saleTypeText(false)), wordsOf(saleTypeText(true))]

const own = [...unitFields.map(({ key }) => key), 'sale_type', 'units_number', 'facilities'].filter(
  name => name in english && !(name in englishShared),
)

export const fieldNames: Record<string, Words> = {
  ...Object.fromEntries(own.map(name => [name, wordsOf(`real_estates.${name}`)])),
  parent_type: wordsOf('real_estates.item_parent_type'),
  is_public_contact_info: wordsOf('real_estates.contact_info_visibility'),
  operation_company: wordsOf('shared.company'),
  owner_phone_number: wordsOf('shared.owner_phone'),
  from_space_size: ['Smallest Unit Size', 'أصغر مساحة للوحدات'],
  to_space_size: ['Largest Unit Size', 'أكبر مساحة للوحدات'],
}
