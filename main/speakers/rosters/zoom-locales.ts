/** The labels that Zoom gives to assistive programs, in one of its languages. */
export interface ZoomLocale {
  /**
   * A language tag such as "en" or "zh-Hans". ZOOM_LABELS takes nothing from it, as it pools the
   * labels of every entry, so it serves to tell the entries apart.
   */
  language: string
  /**
   * Texts that may stand anywhere in a meeting window's title. Where a language has none, as in
   * the Russian entry, the list must be empty and not hold an empty string: every title contains
   * the empty string, so one such entry in the pooled list would fit any window.
   */
  meetingWindowContains: string[]
  /**
   * What comes before the name in a title, with the space at the end as part of it, since folding
   * doesn't trim: "Zoom-Meeting von " becomes "zoom-meeting von ". Dutch needs two, because a
   * title that begins with "De " doesn't begin with the shorter form.
   */
  meetingWindowPrefixes: string[]
  /**
   * What follows the name in a title. In Swedish the longer "s Zoom-möte" comes before "
   * Zoom-möte", which is also its ending; a search that takes the first match would otherwise
   * leave the "s" on the name. Copy apostrophes exactly, as folding doesn't turn a curly one into
   * a straight one.
   */
  meetingWindowSuffixes: string[]
  /**
   * In some languages this text is also part of the second compact control: "active speaker" is
   * found within "show active speaker video", and "pembicara aktif" within "tampilkan video
   * pembicara aktif". A search for it by containment therefore fits those controls as well.
   */
  activeSpeaker: string
  /**
   * The order matters: ZOOM_LABELS takes the first as the sign of an open microphone and both as
   * signs of any audio state, so a swapped pair would show muted people as unmuted. The phrases
   * are kept whole because their last words can overlap: "muted" is contained in "unmuted", and
   * "attivato" in "disattivato".
   */
  computerAudioPhrases: [unmuted: string, muted: string]
  /**
   * Both go into one list, fixedStage, which doesn't keep apart which of the two was meant. Unlike
   * with the audio phrases, their order has no effect there.
   */
  fixedStageMarkers: [pinned: string, spotlighted: string]
  /** The name takes the place of "%@", which always ends the line. */
  talkingFormat: string
  /**
   * The labels of two controls, one that hides the thumbnail and one that shows the active
   * speaker. Both end up in the same list, so finding either is enough to match, and their order
   * has no effect.
   */
  compactVideoControls: [string, string]
  /**
   * Folding doesn't turn one Chinese script into the other, so "参会者列表" and "與會者清單" stay different
   * and each needs its own entry. Spanish and Portuguese share one text, which then stands twice
   * in the pooled list and changes no match.
   */
  participantsList: string
  /**
   * Is joined to the closing bracket without a space, so "me" and ")" are looked for as "me)". The
   * bracket is what keeps so short a word from being found inside others: "camera" contains "me"
   * but not "me)". As there is no opening bracket, "(Host, me)" would fit too.
   */
  selfMarkerWord: string
  /**
   * Japanese and Chinese have the full-width bracket here. Folding makes it the plain ")", so
   * "自分）" is looked for as "自分)" and fits a label with either form.
   */
  selfMarkerClose: string
}

/**
 * A new language is one more entry here, and ZOOM_LABELS takes it up without a change. Write
 * labels as Zoom shows them, with accents and capitals, since folding comes later: "Réunion Zoom
 * de " becomes "reunion zoom de ", and the full-width colon in "正在发言：" a plain one. Some letters
 * have no accent to lose and stay, such as the Polish "ł", the Turkish "ı" and the Vietnamese "đ",
 * so a label typed without them would not match.
 */
export const ZOOM_LOCALES: readonly ZoomLocale[] = [
  {
    language: 'en',
    meetingWindowContains: ['Zoom Meeting'],
    meetingWindowPrefixes: [],
    meetingWindowSuffixes: ["'s Zoom Meeting", "' Zoom Meeting"],
    activeSpeaker: 'Active speaker',
    computerAudioPhrases: ['Computer audio unmuted', 'Computer audio muted'],
    fixedStageMarkers: ['Pinned', 'Spotlighted'],
    talkingFormat: 'Talking: %@',
    compactVideoControls: ['Hide thumbnail video', 'Show active speaker video'],
    participantsList: 'Participants list',
    selfMarkerWord: 'me',
    selfMarkerClose: ')'
  },
  {
    language: 'de',
    meetingWindowContains: ['Zoom Meeting'],
    meetingWindowPrefixes: ['Zoom-Meeting von '],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Aktiver Sprecher',
    computerAudioPhrases: ['Bei Computeraudio Stummschaltung deaktiviert', 'Bei Computeraudio Stummschaltung aktiviert'],
    fixedStageMarkers: ['Angeheftet', 'Spotlight'],
    talkingFormat: 'Sprechen: %@',
    compactVideoControls: ['Videominiaturansicht ausblenden', 'Aktives Sprechervideo anzeigen'],
    participantsList: 'Teilnehmerliste',
    selfMarkerWord: 'ich',
    selfMarkerClose: ')'
  },
  {
    language: 'es',
    meetingWindowContains: ['Reunión Zoom'],
    meetingWindowPrefixes: ['Reunión Zoom de '],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Orador activo',
    computerAudioPhrases: ['Audio de la computadora no silenciado', 'Audio de la computadora silenciado'],
    fixedStageMarkers: ['Fijado', 'Destacado'],
    talkingFormat: 'hablando: %@',
    compactVideoControls: ['Ocultar vídeo en miniatura', 'Mostrar el vídeo del hablante activo'],
    participantsList: 'Lista de participantes',
    selfMarkerWord: 'yo',
    selfMarkerClose: ')'
  },
  {
    language: 'fr',
    meetingWindowContains: ['Réunion Zoom'],
    meetingWindowPrefixes: ['Réunion Zoom de '],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Intervenant actif',
    computerAudioPhrases: ["Son de l'ordinateur rétabli", 'Ordinateur mis en sourdine'],
    fixedStageMarkers: ['Épinglé', 'Mis en avant'],
    talkingFormat: 'la parole est à : %@',
    compactVideoControls: ['Masquer la vignette de la vidéo', "Afficher la vidéo de l'intervenant actif"],
    participantsList: 'Liste des participants',
    selfMarkerWord: 'moi',
    selfMarkerClose: ')'
  },
  {
    language: 'id',
    meetingWindowContains: ['Zoom Meeting'],
    meetingWindowPrefixes: ['Rapat Zoom '],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Pembicara aktif',
    computerAudioPhrases: ['Audio komputer dibunyikan', 'Audio komputer dibisukan'],
    fixedStageMarkers: ['Disematkan', 'Disorot'],
    talkingFormat: 'Berbicara: %@',
    compactVideoControls: ['Sembunyikan video gambar mini', 'Tampilkan video pembicara aktif'],
    participantsList: 'Daftar peserta',
    selfMarkerWord: 'Saya',
    selfMarkerClose: ')'
  },
  {
    language: 'it',
    meetingWindowContains: ['Riunione Zoom'],
    meetingWindowPrefixes: ['Riunione Zoom di '],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Oratore attivo',
    computerAudioPhrases: ['Audio computer attivato', 'Audio computer disattivato'],
    fixedStageMarkers: ['Appuntato', 'In evidenza'],
    talkingFormat: 'Conversazione: %@',
    compactVideoControls: ['Nascondi video miniatura', "Mostra il video dell'oratore attivo"],
    participantsList: 'Elenco dei partecipanti',
    selfMarkerWord: 'io',
    selfMarkerClose: ')'
  },
  {
    language: 'ja',
    meetingWindowContains: ['Zoom ミーティング'],
    meetingWindowPrefixes: [],
    meetingWindowSuffixes: [' の Zoom ミーティング'],
    activeSpeaker: 'アクティブ スピーカー',
    computerAudioPhrases: ['ミュート解除されたコンピュータ オーディオ', 'ミュートされたコンピュータ オーディオ'],
    fixedStageMarkers: ['ピン留め', 'スポットライト済み'],
    talkingFormat: '発言中: %@',
    compactVideoControls: ['サムネイル ビデオの非表示', 'アクティブ スピーカー ビデオを表示'],
    participantsList: '参加者リスト',
    selfMarkerWord: '自分',
    selfMarkerClose: '）'
  },
  {
    language: 'ko',
    meetingWindowContains: ['Zoom 회의'],
    meetingWindowPrefixes: [],
    meetingWindowSuffixes: ['의 Zoom 회의'],
    activeSpeaker: '현재 발표자',
    computerAudioPhrases: ['컴퓨터 오디오 음소거 해제됨', '컴퓨터 오디오 음소거됨'],
    fixedStageMarkers: ['고정됨', '추천됨'],
    talkingFormat: '말하는 중: %@',
    compactVideoControls: ['썸네일 비디오 숨기기', '현재 발표자 비디오 표시'],
    participantsList: '참가자 목록',
    selfMarkerWord: '나',
    selfMarkerClose: ')'
  },
  {
    language: 'nl',
    meetingWindowContains: ['Zoom-vergadering'],
    meetingWindowPrefixes: ['Zoom-vergadering van ', 'De Zoom-vergadering van '],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Actieve spreker',
    computerAudioPhrases: ['Computeraudio ingeschakeld', 'Computeraudio gedempt'],
    fixedStageMarkers: ['Vastgemaakt', 'Gespotlight'],
    talkingFormat: 'Aan het spreken: %@',
    compactVideoControls: ['Miniatuurvideo verbergen', 'Video van de actieve spreker weergeven'],
    participantsList: 'Deelnemerslijst',
    selfMarkerWord: 'ik',
    selfMarkerClose: ')'
  },
  {
    language: 'pl',
    meetingWindowContains: ['Spotkanie Zoom'],
    meetingWindowPrefixes: [],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Aktywny mówca',
    computerAudioPhrases: ['Wyciszenie dźwięku z komputera wyłączone', 'Dźwięk z komputera wyciszony'],
    fixedStageMarkers: ['Przypięte', 'Wyróżnione'],
    talkingFormat: 'Mówi: %@',
    compactVideoControls: ['Ukryj miniaturkę wideo', 'Pokaż wideo aktywnego mówcy'],
    participantsList: 'Lista uczestników',
    selfMarkerWord: 'ja',
    selfMarkerClose: ')'
  },
  {
    language: 'pt',
    meetingWindowContains: ['Reunião Zoom'],
    meetingWindowPrefixes: ['Reunião Zoom de '],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Orador ativo',
    computerAudioPhrases: ['Áudio do computador ativado', 'Áudio do computador desativado'],
    fixedStageMarkers: ['Marcada', 'Destacado'],
    talkingFormat: 'Falando: %@',
    compactVideoControls: ['Ocultar miniatura de vídeo', 'Mostrar vídeo do orador ativo'],
    participantsList: 'Lista de participantes',
    selfMarkerWord: 'eu',
    selfMarkerClose: ')'
  },
  {
    language: 'ru',
    meetingWindowContains: [],
    meetingWindowPrefixes: ['Конференция Zoom '],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Активный докладчик',
    computerAudioPhrases: ['Звук компьютера включен', 'Звук компьютера выключен'],
    fixedStageMarkers: ['Закреплено', 'Выделенные'],
    talkingFormat: 'говорит: %@',
    compactVideoControls: ['Скрыть миниатюру видео', 'Показывать видеоизображение активного докладчика'],
    participantsList: 'Список участников',
    selfMarkerWord: 'я',
    selfMarkerClose: ')'
  },
  {
    language: 'sv',
    meetingWindowContains: ['Zoom-möte'],
    meetingWindowPrefixes: [],
    meetingWindowSuffixes: ['s Zoom-möte', ' Zoom-möte'],
    activeSpeaker: 'Aktiv talare',
    computerAudioPhrases: ['Datorljudet aktiverades', 'Datorljudet inaktiverades'],
    fixedStageMarkers: ['fäst', 'Framhävd'],
    talkingFormat: 'Talar: %@',
    compactVideoControls: ['Dölj miniatyrbild av video', 'Visa video med aktiv talare'],
    participantsList: 'Deltagarlista',
    selfMarkerWord: 'jag',
    selfMarkerClose: ')'
  },
  {
    language: 'tr',
    meetingWindowContains: ['Zoom Toplantısı'],
    meetingWindowPrefixes: [],
    meetingWindowSuffixes: [' adlı kişinin Zoom Toplantısı', "' Zoom Toplantısı"],
    activeSpeaker: 'Aktif konuşmacı',
    computerAudioPhrases: ['Bilgisayar sesi açıldı', 'Bilgisayar sesi kapatıldı'],
    fixedStageMarkers: ['Sabitlendi', 'Öne çıkarıldı'],
    talkingFormat: 'Konuşan: %@',
    compactVideoControls: ['Küçük resim videosunu gizle', 'Aktif konuşmacı videosunu göster'],
    participantsList: 'Katılımcı listesi',
    selfMarkerWord: 'ben',
    selfMarkerClose: ')'
  },
  {
    language: 'vi',
    meetingWindowContains: ['Cuộc họp Zoom'],
    meetingWindowPrefixes: ['Cuộc họp Zoom của '],
    meetingWindowSuffixes: [],
    activeSpeaker: 'Diễn giả đang hoạt động',
    computerAudioPhrases: ['Âm thanh máy tính được hủy tắt tiếng', 'Âm thanh máy tính bị tắt'],
    fixedStageMarkers: ['Đã ghim', 'Nổi bật'],
    talkingFormat: 'Đang nói: %@',
    compactVideoControls: ['Ẩn video hình thu nhỏ', 'Hiển thị video người nói đang hoạt động'],
    participantsList: 'Danh sách người tham gia',
    selfMarkerWord: 'tôi',
    selfMarkerClose: ')'
  },
  {
    language: 'zh-Hans',
    meetingWindowContains: ['Zoom会议'],
    meetingWindowPrefixes: [],
    meetingWindowSuffixes: ['的Zoom会议'],
    activeSpeaker: '当前演讲者',
    computerAudioPhrases: ['电脑音频开启', '电脑音频静音'],
    fixedStageMarkers: ['已固定', '已聚焦'],
    talkingFormat: '正在发言：%@',
    compactVideoControls: ['隐藏视频缩略图', '显示当前演讲者的视频'],
    participantsList: '参会者列表',
    selfMarkerWord: '我',
    selfMarkerClose: '）'
  },
  {
    language: 'zh-Hant',
    meetingWindowContains: ['Zoom會議'],
    meetingWindowPrefixes: [],
    meetingWindowSuffixes: ['的Zoom會議'],
    activeSpeaker: '目前演講者',
    computerAudioPhrases: ['電腦音訊開啟', '電腦音訊靜音'],
    fixedStageMarkers: ['已釘選', '已聚焦'],
    talkingFormat: '正在發言：%@',
    compactVideoControls: ['隱藏視訊縮圖', '顯示目前演講者的視訊'],
    participantsList: '與會者清單',
    selfMarkerWord: '我',
    selfMarkerClose: '）'
  }
]
