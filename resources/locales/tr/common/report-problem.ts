export const reportProblem = {
  title: 'Sorun bildirin',
  body: 'Ne olduğunu ve ne beklediğinizi bize yazın. Lütfen görüntü veya hasta bilgisi göndermeyin.',
  copy: 'Adresi kopyala',
  copied: 'Kopyalandı',
  close: 'Kapat',
  mailSubject: 'Orvelle: sorun bildirimi',
  mailBody: 'Ne oldu?\n\n\nNe bekliyordunuz?\n\n\nLütfen görüntü veya hasta bilgisi göndermeyin.\n\nOrvelle {{version}}, {{os}}',
} as const
