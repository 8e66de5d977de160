/** Texts as files hold them. None may leave the machine, except for words that the table lists. */
import { afterEach, expect, it } from 'vitest'
import { admit, EVENTS, type EventName } from './event-table.ts'
import { errorTextForReport, setOpenFiles, withoutPrivateWords } from './private-words.ts'

const PATIENT = 'DOE^JANE'
/**
 * Shapes in which private text could come: names with different separators, a path, a UID, a file
 * name, and lists or objects in place of text. The samples with a colon have the form that
 * `issueCount` takes apart.
 */
const PRIVATE = [PATIENT, 'DOE_JANE', '/home/jane/Doe Jane/scan.dcm', '1.2.840.113619.2.55.3', 'scan.dcm', 'CT:DOE', { name: PATIENT }, [PATIENT], ['slice_read_failed:DOE']]

// The open files outlive a test, so they are emptied here; otherwise words of one test would
// vanish from the texts of the next.
afterEach(() => setOpenFiles(() => []))

/** These properties hold free text: the user's own words, and errors, which have tests of their own. */
const FREE_TEXTS = ['comment', 'error_message', 'error_stack']

// Runs the properties' own tests on the private samples, so a new property of the table is covered
// without a change here.
it.each(Object.keys(EVENTS) as EventName[])('%s holds nothing that is not in its lists', (name) => {
  const { must = {}, may = {} } = EVENTS[name] as { must?: Record<string, (value: unknown) => unknown>; may?: Record<string, (value: unknown) => unknown> }
  for (const [property, test] of Object.entries({ ...must, ...may })) {
    if (FREE_TEXTS.includes(property)) continue
    const left = PRIVATE.map(test).filter((value) => value !== undefined)
    // "unknown" may pass, because that is how `modality` answers a text that it does not know.
    expect(left.every((value) => value === 'unknown'), `${property}: ${String(left)}`).toBe(true)
  }
})

it('drops what the table does not name, and events that lack what they must hold', () => {
  const open = { source: 'folder', displayable_files_bucket: '2-10', series_count_bucket: '1' }
  const given = { ...open, modality: 'DOE', patient: PATIENT, path: '/home/jane', app_version: '1.5.0', platform: 'linux', constructor: 'x' }
  expect(admit('dicom_open_success', given)).toEqual({ ...open, modality: 'unknown', app_version: '1.5.0', platform: 'linux' })
  expect(admit('dicom_open_success', { ...given, source: PATIENT })).toBeUndefined()
  // A plain lookup would find `constructor` on the table, as on every object; it must count as an
  // unknown event.
  expect(['dicom_opened', '$pageview', 'constructor'].map((name) => admit(name, given))).toEqual([undefined, undefined, undefined])
  expect(admit('app_rating_submitted', { stars: 6, comment: '', has_comment: false })).toBeUndefined()
})

it('takes the words of the open files out of an error', () => {
  const files = [
    { filePath: '/data/Şerife Yılmaz/Baş BT/IMG0001', patientName: PATIENT, modality: 'CT', rows: 512 },
    '/data/Şerife Yılmaz',
  ]
  // Only words are taken out: the caret between the names stays, and so does 512, which is a
  // number in the record.
  expect(withoutPrivateWords('Cannot read Doe^Jane of ŞERIFE in IMG0001 as 512 rows', files)).toBe('Cannot read ^ of in as 512 rows')
  setOpenFiles(() => files)
  const error = { area: 'viewer', error_class: 'Error', code: 'other', error_message: 'jane doe', modality: 'jane' }
  // Nothing is left of the message, and "jane" is no known modality, so both properties go while
  // the event still passes.
  expect(admit('app_error', error)).toEqual({ area: 'viewer', error_class: 'Error', code: 'other' })
})

it.each([
  ['İbrahim^Işık', 'No ibrahim ISIK, IŞIK or İBRAHİM'],
  ['ISIK^IBRAHIM', 'No İbrahim, Işık or ışık'],
  ['/data/Ağaoğlu'.normalize('NFD'), `No ${'Ağaoğlu'.normalize('NFC')} or agaoglu`],
  ['王^小东', 'No 王小东 or 王'],
  ['Quux^Ada', 'No QuuxAda or quuxada'],
])('knows %s in every spelling', (name, text) => {
  // Spaces and commas are folded first, so that only "No" and perhaps "or" may be left.
  expect(withoutPrivateWords(text, [name]).replace(/[ ,]+/g, ' ')).toMatch(/^No( or)?$/)
})

it('lets no half of a name pass where a long text ends', () => {
  setOpenFiles(() => ['Montgomery^Wilhelmina'])
  // The filler takes 150 characters, and of the name behind it not even a beginning may remain.
  expect(errorTextForReport(`${'word '.repeat(30)}Wilhelmina Montgomery`)).toBe('word '.repeat(30).trim())
})
