import { logger } from '@/lib/logging/logger'
import {
  CAPTION_FINALIZE_BACKSTOP_MS,
  CAPTION_INTERIM_GLOBAL_INTERVAL_MS,
  CAPTION_INTERIM_SEGMENT_INTERVAL_MS,
  collapseWhitespace,
} from '@/realtime/speech/captionText'
import {
  AUTO_DETECT_LANGUAGE,
  DEFAULT_CAPTION_LANGUAGE,
  normalizeCaptionLanguageId,
} from '@/realtime/speech/languages/captionLanguages'
import { isTextInLanguageScript } from '@/realtime/speech/languages/isTextInLanguageScript'
import type { CaptionSegment } from './captionLines'
import { translateText, TranslationError } from './translateText'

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
  /** Null while its line has never been final. One that the backstop has ended may still go on. */
  endedBy: 'final' | 'backstop' | null
  /** The draft that has been shown, or has failed, in the present language. */
  settledText: string
  /** Grows whenever answers that are under way are no longer wanted. */
  version: number
  isTranslatingDraft: boolean
  draftAskedAt: number
  draftTimer?: ReturnType<typeof setTimeout>
  backstopTimer?: ReturnType<typeof setTimeout>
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
      this.#dropAnswers(sentence)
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
        settledText: '',
        version: 0,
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
    this.#dropAnswers(sentence)
    sentence.settledText = sentence.text
    this.#emit(sentence, sentence.text)
  }

  #translateDraftWhenDue(sentence: Sentence) {
    clearTimeout(sentence.draftTimer)
    const isWanted = this.#open.get(sentence.key) === sentence && sentence.text !== sentence.settledText
    if (!isWanted || !sentence.text || sentence.isTranslatingDraft) return
    const dueAt = Math.max(
      sentence.draftAskedAt + CAPTION_INTERIM_SEGMENT_INTERVAL_MS,
      this.#draftAskedAt + CAPTION_INTERIM_GLOBAL_INTERVAL_MS,
      this.#busyUntil,
    )
    const waitMs = dueAt - Date.now()
    if (waitMs > 0) sentence.draftTimer = setTimeout(() => this.#translateDraftWhenDue(sentence), waitMs)
    else void this.#translateDraft(sentence)
  }

  async #translateDraft(sentence: Sentence) {
    const { text } = sentence
    const version = ++sentence.version
    sentence.isTranslatingDraft = true
    sentence.draftAskedAt = this.#draftAskedAt = Date.now()
    const answer = await this.#translate(text)
    sentence.isTranslatingDraft = false
    if (answer instanceof TranslationError && answer.retryAfterMs) {
      this.#busyUntil = Math.max(this.#busyUntil, Date.now() + answer.retryAfterMs)
    } else if (version === sentence.version && text === sentence.text) {
      // A draft that has failed is not asked for again: the next words are.
      sentence.settledText = text
      if (typeof answer === 'string') this.#emit(sentence, answer)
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

  /** Finals are neither paced nor paused. One that cannot be translated shows the speaker's own words. */
  async #showFinal(sentence: Sentence, failure: string) {
    const version = ++sentence.version
    const { text } = sentence
    if (!this.#needsTranslation(sentence)) return this.#emit(sentence, text)
    const target = this.#target
    const answer = await this.#translate(text)
    if (answer instanceof Error) logger.warn(`[Captions] ${failure}`, answer)
    if (version !== sentence.version || target !== this.#target) return
    this.#emit(sentence, answer instanceof Error ? text : answer, answer instanceof Error)
  }

  #translate(text: string): Promise<string | Error> {
    return translateText(text, AUTO_DETECT_LANGUAGE.id, this.#target).catch((error: unknown) =>
      error instanceof Error ? error : new Error(String(error)),
    )
  }

  #dropAnswers(sentence: Sentence) {
    sentence.version += 1
    sentence.settledText = ''
    clearTimeout(sentence.draftTimer)
  }

  #close(sentence: Sentence) {
    this.#dropAnswers(sentence)
    clearTimeout(sentence.backstopTimer)
    this.#open.delete(sentence.key)
  }

  /** A line that has been final stays so: only a final replaces it on screen. */
  #emit(sentence: Sentence, text: string, translationFailed = false) {
    if (this.#isStopped) return
    this.#onCaption({
      text,
      originalText: sentence.text,
      isFinal: sentence.endedBy !== null,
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
