import { logger } from '@/lib/logging/logger'
import {
  CAPTION_FINALIZE_BACKSTOP_MS,
  CAPTION_INTERIM_GLOBAL_INTERVAL_MS,
  CAPTION_INTERIM_SEGMENT_INTERVAL_MS,
  collapseWhitespace,
  comparisonForm,
} from '@/realtime/speech/captionText'
import {
  AUTO_DETECT_LANGUAGE,
  DEFAULT_CAPTION_LANGUAGE,
  normalizeCaptionLanguageId,
} from '@/realtime/speech/languages/captionLanguages'
import { isTextInLanguageScript } from '@/realtime/speech/languages/isTextInLanguageScript'
import type { CaptionSegment } from './captionLines'
import { pauseAskedFor, translateText } from './translateText'

const REMEMBERED_ENDINGS = 50

/** The words of a sentence as far as they are known. */
export interface CaptionSegmentInput {
  text: string
  isFinal: boolean
  detectedLanguage?: string | null
  /** The sentence id; absent where the source gives none. */
  seq?: string | number | null
  speakerUid?: string
  source?: string
}

interface Options {
  captionLanguage?: string
  onCaption: (caption: CaptionSegment) => void
}

interface Sentence {
  readonly key: string
  readonly seq: string
  readonly speakerUid: string
  readonly timestamp: number
  readonly hasId: boolean
  text: string
  language: string
  /** One that the backstop has ended may still go on. */
  endedBy: 'final' | 'backstop' | null
  /** Whether its line has been final: it stays so. */
  isLineFinal: boolean
  /** The last draft that was shown, or that could not be translated, in the present language. */
  settledText: string
  /** How many translations were requested. An answer is dropped if a later one is shown already. */
  asked: number
  shown: number
  /** The latest draft that has been translated. */
  translated: { target: string; source: string; text: string } | null
  isTranslatingDraft: boolean
  draftAskedAt: number
  draftTimer?: ReturnType<typeof setTimeout>
  backstopTimer?: ReturnType<typeof setTimeout>
}

interface Shown {
  /** The speaker's words, where the text is their translation. */
  source?: string
  request: number
  isFinal?: boolean
  translationFailed?: boolean
}

/** The translation of the last draft, if the final words are the same. */
function knownTranslation({ text, translated }: Sentence, target: string): string | null {
  if (translated?.target !== target) return null
  return comparisonForm(translated.source) === comparisonForm(text) ? translated.text : null
}

/** Turns drafts and finals in any language into caption lines in the reader's, with as few requests as it can. */
export class CaptionTranslator {
  readonly #onCaption: Options['onCaption']
  readonly #open = new Map<string, Sentence>()
  readonly #ended = new Map<string, Sentence>()
  #target: string
  #lastFinal: Sentence | null = null
  #madeUpIds = 0
  #draftAskedAt = -Infinity
  #busyUntil = 0
  #isStopped = false

  constructor({ captionLanguage = DEFAULT_CAPTION_LANGUAGE, onCaption }: Options) {
    this.#target = captionLanguage
    this.#onCaption = onCaption
  }

  pushSegment(input: CaptionSegmentInput): void {
    if (this.#isStopped || !input.text) return
    const text = collapseWhitespace(input.text)
    const sentence = this.#sentenceOf(input)
    if (sentence.endedBy === 'final' && (!input.isFinal || text === sentence.text)) return
    this.#open.set(sentence.key, sentence)
    sentence.text = text
    if (input.detectedLanguage) sentence.language = input.detectedLanguage
    if (input.isFinal) return this.#finalize(sentence, 'final')
    if (!text) return
    this.#showDraft(sentence)
    clearTimeout(sentence.backstopTimer)
    sentence.backstopTimer = setTimeout(
      () => this.#finalize(sentence, 'backstop'),
      CAPTION_FINALIZE_BACKSTOP_MS,
    )
  }

  /** Open sentences and the last finished one are shown again in the new language. */
  updateCaptionLanguage(language: string): void {
    if (language === this.#target) return
    this.#target = language
    for (const sentence of this.#open.values()) {
      sentence.settledText = ''
      if (sentence.text) this.#showDraft(sentence)
    }
    const last = this.#lastFinal
    if (last && !this.#open.has(last.key)) void this.#showFinal(last, 're-translate of last final failed:')
  }

  /** Nothing is emitted afterwards. */
  stop(): void {
    this.#isStopped = true
    this.#lastFinal = null
    for (const sentence of this.#open.values()) this.#close(sentence)
    this.#ended.clear()
  }

  #sentenceOf({ seq, speakerUid = '', source = '' }: CaptionSegmentInput): Sentence {
    const id = String(seq ?? '')
    const key = id ? `${source}/${id}|${speakerUid}` : `${source}/__default__`
    return (
      this.#open.get(key) ??
      this.#ended.get(key) ?? {
        key,
        speakerUid,
        seq: id || `legacy-${++this.#madeUpIds}`,
        timestamp: Date.now(),
        hasId: id !== '',
        text: '',
        language: '',
        endedBy: null,
        isLineFinal: false,
        settledText: '',
        asked: 0,
        shown: 0,
        translated: null,
        isTranslatingDraft: false,
        draftAskedAt: -Infinity,
      }
    )
  }

  #needsTranslation({ text, language }: Sentence): boolean {
    return (
      normalizeCaptionLanguageId(language) !== this.#target || !isTextInLanguageScript(text, this.#target)
    )
  }

  #showDraft(sentence: Sentence) {
    if (this.#needsTranslation(sentence)) return this.#translateDraftWhenDue(sentence)
    if (sentence.text === sentence.settledText) return
    sentence.settledText = sentence.text
    this.#show(sentence, sentence.text, { request: ++sentence.asked })
  }

  /**
   * The sentence that has waited longest comes first, so that one speaker can't keep out the
   * others.
   */
  #translateDraftWhenDue(sentence: Sentence) {
    const isWanted = this.#open.get(sentence.key) === sentence && sentence.text !== sentence.settledText
    if (!isWanted || !sentence.text || sentence.isTranslatingDraft || sentence.draftTimer) return
    const dueAt = Math.max(
      sentence.draftAskedAt + CAPTION_INTERIM_SEGMENT_INTERVAL_MS,
      this.#draftAskedAt + CAPTION_INTERIM_GLOBAL_INTERVAL_MS,
      this.#busyUntil,
    )
    const waitMs = dueAt - Date.now()
    if (waitMs <= 0) return void this.#translateDraft(sentence)
    sentence.draftTimer = setTimeout(() => {
      sentence.draftTimer = undefined
      this.#translateDraftWhenDue(sentence)
    }, waitMs)
  }

  /** The sentence has gone on when the answer comes. It is shown all the same, until a newer one replaces it. */
  async #translateDraft(sentence: Sentence) {
    const { text } = sentence
    const target = this.#target
    const request = ++sentence.asked
    sentence.isTranslatingDraft = true
    sentence.draftAskedAt = this.#draftAskedAt = Date.now()
    const answer = await this.#translate(text)
    sentence.isTranslatingDraft = false
    const pauseMs = pauseAskedFor(answer)
    if (pauseMs > 0) {
      this.#busyUntil = Math.max(this.#busyUntil, Date.now() + pauseMs)
    } else if (target === this.#target && request > sentence.shown) {
      // A draft that has failed is not asked for again: the next words are.
      sentence.settledText = text
      if (typeof answer === 'string') {
        sentence.translated = { target, source: text, text: answer }
        this.#show(sentence, answer, { source: text, request })
      }
    }
    this.#translateDraftWhenDue(sentence)
  }

  #finalize(sentence: Sentence, endedBy: 'final' | 'backstop') {
    this.#close(sentence)
    if (!sentence.text) return
    sentence.endedBy = endedBy
    this.#lastFinal = sentence
    if (sentence.hasId) this.#ended.set(sentence.key, sentence)
    const [oldest = ''] = this.#ended.keys()
    if (this.#ended.size > REMEMBERED_ENDINGS) this.#ended.delete(oldest)
    void this.#showFinal(sentence, 'translation fallback failed:')
  }

  /**
   * Translates a finished sentence at once, even while the service is busy. If that fails, the
   * speaker's own words are shown.
   */
  async #showFinal(sentence: Sentence, failure: string): Promise<void> {
    const { text } = sentence
    const request = ++sentence.asked
    if (!this.#needsTranslation(sentence)) return this.#show(sentence, text, { request, isFinal: true })
    const target = this.#target
    const answer = await this.#translate(text)
    if (answer instanceof Error) logger.warn(`[Captions] ${failure}`, answer)
    const isLatest = request === sentence.asked
    if (target !== this.#target) {
      if (isLatest && !this.#isStopped) await this.#showFinal(sentence, failure)
      return
    }
    const translation = answer instanceof Error ? knownTranslation(sentence, target) : answer
    if (translation) this.#show(sentence, translation, { source: text, request, isFinal: true })
    else if (isLatest) this.#show(sentence, text, { request, isFinal: true, translationFailed: true })
  }

  #translate(text: string): Promise<string | Error> {
    return translateText(text, AUTO_DETECT_LANGUAGE.id, this.#target).catch((error: unknown) =>
      error instanceof Error ? error : new Error(String(error)),
    )
  }

  #close(sentence: Sentence) {
    clearTimeout(sentence.draftTimer)
    clearTimeout(sentence.backstopTimer)
    sentence.draftTimer = undefined
    this.#open.delete(sentence.key)
  }

  /** Shows a line, unless a newer version of it is on screen. */
  #show(
    sentence: Sentence,
    text: string,
    { source = text, request, isFinal = false, translationFailed = false }: Shown,
  ) {
    if (this.#isStopped || request < sentence.shown) return
    sentence.shown = request
    sentence.isLineFinal ||= isFinal
    this.#onCaption({
      text,
      originalText: source,
      isFinal: sentence.isLineFinal,
      translationFailed,
      seq: sentence.seq,
      captionKey: sentence.key,
      speakerUid: sentence.speakerUid,
      timestamp: sentence.timestamp,
      confidence: 1,
      source: 'agora-stt',
    })
  }
}
