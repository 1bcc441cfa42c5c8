/*
 * Turns an uploaded file or a library pick into the file fields, slides and notes of a
 * presentation draft. Both ways build the same set of file fields and pass it through take and
 * read, which ask for the pages and then write everything to the draft in one update. A deck that
 * opens with a file but no slides enters at read directly. The shared `readings` object marks
 * older readings as aborted, so that a late answer cannot overwrite a newer choice.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { recordOf, textOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { extensionOf } from '../../records/media/files'
import {
  buildImageSlide,
  buildPdfSlides,
  DECK_EXTENSIONS,
  DECK_MAX_UPLOAD_MB,
  deckFault,
  deckKindOfAsset,
  deckKindOfType,
  isConvertibleType,
  presentationSourceType,
  UNSUPPORTED_DECK,
  type PresentationDraft,
} from '../../records/media/presentation'
import { type FileRules, type PickedFile } from '../shared/files/mediaFiles'
import { useFileUpload } from '../shared/files/useFileUpload'
import type { ElementDraft } from '../shared/useElementDraft'

const DECK_RULES: FileRules = {
  types: [],
  extensions: DECK_EXTENSIONS,
  maxMb: DECK_MAX_UPLOAD_MB,
  unsupported: () => UNSUPPORTED_DECK,
  tooLarge: text('This file is too large. Please upload a file under {size} MB.'),
  noAddress: text('Upload finished, but no file URL was returned. Please try again.'),
}

/**
 * The schema asks for counts and notes under both page and slide names, so an answer in either
 * wording has a place to go.
 */
const listSchema = (properties: object) => ({ type: 'array', items: { type: 'object', properties } })
const PAGES_SCHEMA = {
  type: 'object',
  properties: {
    page_count: { type: 'number', description: 'Total number of pages in the PDF' },
    slide_count: { type: 'number', description: 'Total number of slides in the deck' },
    slides: listSchema({
      slide_number: { type: 'number' },
      notes: { type: 'string' },
      speaker_notes: { type: 'string' },
    }),
    pages: listSchema({ page_number: { type: 'number' }, notes: { type: 'string' } }),
  },
}

/** Never fails: a deck whose pages cannot be counted gets one slide, and the stage counts them itself. */
async function readPages({
  fileUrl,
  fileType,
  originalFileName,
}: Pick<PresentationDraft, 'fileUrl' | 'fileType' | 'originalFileName'>) {
  const name = originalFileName || 'Library asset'
  // An image is one slide by itself, so no extraction request is sent for it.
  if (fileType === 'image') return { slides: [buildImageSlide(fileUrl, name)], notes: [], notesStatus: '' }
  let output: unknown
  try {
    const answer = await apiClient.integrations.Core.ExtractDataFromUploadedFile({
      file_url: fileUrl,
      json_schema: PAGES_SCHEMA,
    })
    // Any other status leaves `output` undefined, just as a thrown error does. buildPdfSlides then
    // works from the address and name alone, and the deck stays usable.
    if (answer.status === 'success') output = answer.output
  } catch (error) {
    logger.warn('Could not extract presentation metadata:', error)
  }
  // The notes are taken from the finished slides, so both lists have the same length and notes[i]
  // belongs to slides[i].
  const slides = buildPdfSlides(fileUrl, name, output)
  return {
    slides,
    notes: slides.map(({ notes }) => notes),
    notesStatus: textOf(recordOf(output).notes_status),
  }
}

type DeckFile = Pick<
  PresentationDraft,
  'fileUrl' | 'fileType' | 'sourceFileType' | 'originalFileName' | 'convertedFrom'
>

/** Decks that were made directly from a file of the media library are stored without slides. */
const lacksPages = ({ fileUrl, slides }: PresentationDraft) => !!fileUrl && slides.length === 0

/** Gives a deck's draft its file, with pages and notes. The file that was chosen last wins. */
export function useDeckFile({ draft, setDraft, setError }: ElementDraft<PresentationDraft>) {
  // useState without a setter keeps one object for the life of the component; a new one on each
  // render would lose track of the readings already begun.
  const [readings] = useState(() => createStillWanted())
  // Starts as true for a deck without pages, so the first render already counts as busy, before
  // the effect below has begun the reading.
  const [isReading, setReading] = useState(() => lacksPages(draft))

  function read(file: DeckFile, name: string) {
    const signal = readings.begin()
    return readPages(file).then((pages) => {
      // An outdated reading leaves isReading alone as well, because the flag now belongs to the
      // reading that replaced it.
      if (signal.aborted) return
      // Works on the draft as it is when the answer arrives, so edits made in the meantime
      // survive. A name already typed is kept; only an empty or blank one is replaced by the
      // file's name.
      setDraft((held) => ({ ...held, ...file, ...pages, name: held.name.trim() ? held.name : name }))
      setReading(false)
    })
  }

  function take(file: DeckFile, name: string) {
    setError(null)
    setReading(true)
    return read(file, name)
  }

  const upload = useFileUpload({
    rules: DECK_RULES,
    onError: setError,
    // Only `converted === true` counts as a conversion. A converted 'deck.pptx' gives fileType
    // 'pdf' with sourceFileType and convertedFrom both 'pptx'; a plain PDF gives 'pdf', 'pdf' and
    // an empty convertedFrom.
    onUploaded({ url, name, record }, file) {
      const sourceFileType = extensionOf(file.name)
      const fileType = deckKindOfType(sourceFileType) === 'image' ? 'image' : 'pdf'
      const convertedFrom = record.converted === true ? sourceFileType : ''
      return take(
        { fileUrl: url, fileType, sourceFileType, originalFileName: file.name, convertedFrom },
        name,
      )
    },
  })

  function pick({ url, name, record }: PickedFile) {
    const fileType = deckKindOfAsset(record, url)
    const fault = deckFault(fileType)
    // A rejected asset stops here, before take, so the draft keeps the file it had.
    if (!fileType || fault) return setError(fault)
    const sourceFileType = presentationSourceType(record, url, fileType)
    // Unlike an upload, a library pick is judged by its source type alone: a convertible type
    // counts as converted.
    const convertedFrom = isConvertibleType(sourceFileType) ? sourceFileType : ''
    return void take({ fileUrl: url, fileType, sourceFileType, originalFileName: name, convertedFrom }, name)
  }

  // An effect event sees the current draft without making it a dependency, so typing a name does
  // not start another reading. The empty name passed to read leaves an unnamed deck unnamed. It
  // skips take because isReading is already true from its initial value.
  const readMissingPages = useEffectEvent(() => {
    const { fileUrl, fileType, sourceFileType, originalFileName, convertedFrom } = draft
    if (lacksPages(draft))
      void read({ fileUrl, fileType, sourceFileType, originalFileName, convertedFrom }, '')
  })
  // The cleanup ends the readings, so an answer that arrives after the editor has closed is
  // dropped.
  useEffect(() => {
    readMissingPages()
    return readings.end
  }, [readings])

  // Both phases are reported as one busy state, so the buttons and the wizard need to look at
  // isUploading only.
  return { upload: { ...upload, isUploading: upload.isUploading || isReading }, pick }
}
