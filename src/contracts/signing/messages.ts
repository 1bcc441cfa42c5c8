/*
 * Turns a failure code into a sentence a signer can read. Most codes have an English sentence
 * marked for the translator; a few texts carry their own translations, so they can be shown
 * without a catalog. A code is looked up among the marked sentences first, and the self-translated
 * texts catch what is left, in a language taken from the interface or the browser. The exported
 * lists of codes let callers test a code without repeating the wording.
 */
import { text } from '@/lib/language/text'

/**
 * Three codes share this sentence, so a signer reads the same words whether the link or its token
 * was refused.
 */
const LINK_UNAVAILABLE = text('This signing link is unavailable. Ask the sender for a current link.')

/** What a signer reads for each code of the service. A server's own text is never shown. */
const SENTENCES: Readonly<Record<string, string>> = {
  invalid_signer_link: LINK_UNAVAILABLE,
  invalid_signer_token: LINK_UNAVAILABLE,
  signer_token_invalid: LINK_UNAVAILABLE,
  signer_link_expired: text('This signing link has expired. Ask the sender for a current link.'),
  signer_link_changed: text(
    'The document or link changed. Open the latest invitation from the sender, or ask for a current link.',
  ),
  link_expired: text('This signing link has expired.'),
  revision_changed: text(
    'The document changed. Open the latest invitation from the sender, or ask for a current link.',
  ),
  copy_locked: text('This document is locked. Refresh to check its recorded signatures.'),
  proposal_not_allowed: text('The sender has not enabled change proposals.'),
  final_artifact_not_ready: text('The final PDF is not ready yet. Refresh status to check again.'),
  final_artifact_failed: text(
    'Your signatures are recorded, but the final PDF could not be prepared. Contact the sender for help.',
  ),
  signature_upload_limit: text('The signature upload limit was reached. Ask the sender for a current link.'),
  waiting_for_other_signers: text('Another recipient needs to sign first.'),
  signer_has_left: text('This contract can’t be signed at the moment. The sender can send you a new one.'),
  already_signed: text('Your signature is already recorded. Refresh to view the current status.'),
  code_verification_required: text('Enter the code we emailed you to open this document.'),
  code_invalid: text('That code is not right. Check it, or request a new one.'),
  code_expired: text('That code has expired. Request a new one.'),
  code_locked: text('Too many wrong codes. Wait about 15 minutes, then request a new code.'),
  code_rate_limited: text('Too many code requests. Wait a minute and try again.'),
  recipient_email_required: text(
    'There is no email address on file for you on this request. Ask the sender to add it.',
  ),
  code_delivery_unavailable: text('The code email could not be sent. Try again in a minute.'),
  invalid_code_format: text('Enter the 6-digit code from the email.'),
}

/** The codes that have a sentence of their own. */
export const WORDED_RECIPIENT_CODES: readonly string[] = Object.keys(SENTENCES)

/** After one of these, the link no longer opens its copy. */
export const LINK_FAILURE_CODES: ReadonlySet<string> = new Set([
  'invalid_signer_link',
  'signer_link_expired',
  'signer_link_changed',
  'invalid_signer_token',
  'signer_token_invalid',
  'link_expired',
  'revision_changed',
])

/** The texts on which a signer decides whether to try again. They come with the page, and need no catalog. */
const RECIPIENT_LOCALIZED_TEXTS = {
  request_unconfirmed: {
    en: 'We could not confirm this request. Check your connection and try again.',
    es: 'No pudimos confirmar esta solicitud. Revisa tu conexión e inténtalo de nuevo.',
    pt: 'Não foi possível confirmar esta solicitação. Verifique sua conexão e tente novamente.',
    fr: 'Nous n’avons pas pu confirmer cette demande. Vérifiez votre connexion et réessayez.',
    de: 'Wir konnten diese Anfrage nicht bestätigen. Prüfen Sie Ihre Verbindung und versuchen Sie es erneut.',
    zh: '无法确认此请求。请检查网络连接后重试。',
    'zh-Hant': '無法確認此請求。請檢查網路連線後再試一次。',
  },
  checksum_mismatch: {
    en: 'The document did not arrive intact, so we have not opened it. Refresh to try again.',
    es: 'El documento no llegó íntegro, así que no lo abrimos. Actualiza para intentarlo de nuevo.',
    pt: 'O documento não chegou íntegro, por isso não o abrimos. Atualize para tentar novamente.',
    fr: 'Le document n’est pas arrivé intact et n’a donc pas été ouvert. Actualisez pour réessayer.',
    de: 'Das Dokument kam nicht unversehrt an und wurde nicht geöffnet. Bitte aktualisieren Sie den Status.',
    zh: '文件未完整送达，因此未打开。请刷新后重试。',
    'zh-Hant': '文件未完整送達，因此未開啟。請重新整理後再試一次。',
  },
  invalid_artifact_receipt: {
    en: 'We could not verify the final PDF. Refresh to try again, or contact the sender.',
    es: 'No pudimos verificar el PDF final. Actualiza para intentarlo de nuevo o contacta al remitente.',
    pt: 'Não foi possível verificar o PDF final. Atualize para tentar novamente ou fale com o remetente.',
    fr: 'Nous n’avons pas pu vérifier le PDF final. Actualisez pour réessayer ou contactez l’expéditeur.',
    de: 'Wir konnten das fertige PDF nicht prüfen. Aktualisieren Sie den Status oder fragen Sie den Absender.',
    zh: '无法验证最终 PDF。请刷新后重试，或联系发件人。',
    'zh-Hant': '無法驗證最終 PDF。請重新整理後再試一次，或聯絡寄件者。',
  },
  signing_unconfirmed: {
    en: 'We could not confirm that your signature was saved. It is safe to retry: you will not sign twice.',
    es: 'No pudimos confirmar que tu firma se guardó. Puedes reintentarlo: no firmarás dos veces.',
    pt: 'Não foi possível confirmar que sua assinatura foi salva. Pode tentar de novo: você não assinará duas vezes.',
    fr: 'L’enregistrement de votre signature n’a pas été confirmé. Réessayez : vous ne signerez pas deux fois.',
    de: 'Das Speichern Ihrer Unterschrift wurde nicht bestätigt. Versuchen Sie es erneut: Sie unterschreiben nicht doppelt.',
    zh: '无法确认您的签名已保存。请放心重试，不会重复签署。',
    'zh-Hant': '無法確認您的簽名已儲存。請放心重試，不會重複簽署。',
  },
  signing_save_failed: {
    en: 'Your signature was not saved. Check your details, or cancel and refresh to see whether the contract changed.',
    es: 'Tu firma no se guardó. Revisa tus datos, o cancela y actualiza para ver si el contrato cambió.',
    pt: 'Sua assinatura não foi salva. Confira seus dados, ou cancele e atualize para ver se o contrato mudou.',
    fr: 'Votre signature n’a pas été enregistrée. Vérifiez vos informations, ou annulez et actualisez pour voir si le contrat a changé.',
    de: 'Ihre Unterschrift wurde nicht gespeichert. Prüfen Sie Ihre Angaben, oder brechen Sie ab und aktualisieren Sie den Vertrag.',
    zh: '您的签名未保存。请检查所填信息，或取消并刷新以查看合同是否有变更。',
    'zh-Hant': '您的簽名未儲存。請檢查所填資料，或取消並重新整理以查看合約是否有變更。',
  },
  email_save_failed: {
    en: 'Your email address could not be saved. Check it and try again.',
    es: 'No se pudo guardar tu correo electrónico. Revísalo e inténtalo de nuevo.',
    pt: 'Não foi possível salvar seu e-mail. Confira-o e tente novamente.',
    fr: 'Votre adresse e-mail n’a pas pu être enregistrée. Vérifiez-la et réessayez.',
    de: 'Ihre E-Mail-Adresse konnte nicht gespeichert werden. Prüfen Sie sie und versuchen Sie es erneut.',
    zh: '无法保存您的电子邮件地址。请检查后重试。',
    'zh-Hant': '無法儲存您的電子郵件地址。請檢查後再試一次。',
  },
}

/**
 * Maps an interface locale to a language key of the texts above. A locale that is absent here,
 * such as 'en', gives undefined, and that is what hands the choice to the browser's language.
 * Adding 'en' would show English to a signer whose browser is set to German. French, German and
 * Chinese have no entry, so they are reached through the browser alone.
 */
const LANGUAGE_OF_LOCALE: Readonly<Record<string, string>> = { es: 'es', 'pt-BR': 'pt' }

/**
 * Reduces the browser's language tag to the form of key the texts use. The result may be a
 * language that has no text: 'it-IT' gives 'it', and the caller then falls back to English.
 */
function browserLanguage(): string {
  // Tags usually carry capitals, as in 'zh-TW', while the checks below are written in lower case.
  // An empty language counts as English.
  const tag = (navigator.language || 'en').toLowerCase()
  // Chinese is chosen by script, so it must be settled before the tag is cut at its hyphen:
  // 'zh-TW', 'zh-HK' and 'zh-Hant' give 'zh-Hant', while 'zh-CN' and plain 'zh' give 'zh'. Cutting
  // first would turn them all into 'zh'.
  if (tag.startsWith('zh')) return /tw|hk|hant/.test(tag) ? 'zh-Hant' : 'zh'
  // Regions are dropped, so 'pt-PT' and 'pt-BR' both give 'pt', and 'fr-CA' gives 'fr'.
  return tag.split('-')[0] || 'en'
}

/** One of the page's own texts, in the interface's language; under an English interface, in the browser's. */
export function localizedRecipientText(key: keyof typeof RECIPIENT_LOCALIZED_TEXTS, locale: string): string {
  // The wider type allows a lookup by a language that may be missing, and still requires 'en', so
  // the last fallback below is a string for every key.
  const texts: { en: string } & Record<string, string> = RECIPIENT_LOCALIZED_TEXTS[key]
  // The interface goes first, then the browser, then English. Locale 'es' gives Spanish whatever
  // the browser says; 'en' in a 'de-AT' browser gives German; 'en' in a 'ja-JP' browser finds no
  // 'ja' text and gives English.
  return texts[LANGUAGE_OF_LOCALE[locale] ?? browserLanguage()] ?? texts.en
}

/** The sentence for a failure, for the translator. An unknown code reads as a request that was not confirmed. */
export function recipientErrorMessage(code: string, locale: string): string {
  // The own-property check matters because the code may be any string: a plain lookup of
  // 'constructor' would return an inherited function instead of undefined.
  const sentence = Object.hasOwn(SENTENCES, code) ? SENTENCES[code] : undefined
  // These two codes have a translated text and no entry among the sentences. Comparing with
  // literals also narrows the type, which is what lets the code serve as a key in the next line
  // without a cast.
  const hasOwnText = code === 'checksum_mismatch' || code === 'invalid_artifact_receipt'
  // 'code_expired' returns its marked sentence, and the locale plays no part until the translator
  // sees it. 'checksum_mismatch' under 'es' returns finished Spanish. A code found in neither
  // place returns the 'request_unconfirmed' text.
  return sentence ?? localizedRecipientText(hasOwnText ? code : 'request_unconfirmed', locale)
}
