import { expect, it } from 'vitest'
import { canBeSameName } from './person-name.ts'

it.each([
  ['DOE^JANE^^', 'Doe Jane', true],
  ['Yamada^Tarou', 'Yamada^Tarou=山田^太郎', true],
  ['MUELLER^AYSE ISIK', 'Müller^Ayşe Işık', true],
  ['M?ller^Ay?e I??k', 'Müller^Ayşe Işık', true],
  ['M\u00c3\u00bcller^Eva', 'Müller^Eva', true],
  ['WEBER^INGRID', 'Weber^Ingrid^^Dr.', true],
  ['WEBER^INGRID', 'Weber^Prof. Dr.med. Ingrid', true],
  ['Yılmaz^Ayşe', 'YILMAZ^UZM.DR. AYSE', true],
  ['Weber^Pedro', 'Weber^Pe', false],
  ['Doe^Jane', 'Doe^John', false],
  ['CASE-1004', 'CASE-1006', false],
  ['Иванов^Иван^^Dr', 'Петров^Пётр^^Dr', false],
  ['???^??', '??^???', false],
  ['', 'Doe^Jane', false],
  [undefined, undefined, false],
])('%s and %s', (one, other, isSame) => {
  expect([canBeSameName(one, other), canBeSameName(other, one)]).toEqual([isSame, isSame])
})
