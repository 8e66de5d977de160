export const closeRating = {
  title: "Orvelle'i nasıl buldunuz?",
  subtitle: 'Tek tıkla geliştirmemize yardımcı olabilirsiniz.',
  starsLabel: 'Puan',
  starAria_one: '{{count}} yıldız',
  starAria_other: '{{count}} yıldız',
  commentLabel: 'Yorum (isteğe bağlı)',
  commentPlaceholder: 'Neyi beğendiniz, ne eksik?',
  noPhi: 'Lütfen hasta bilgisi yazmayın.',
  send: 'Gönder',
  never: 'Bir daha sorma',
  close: 'Şimdi değil',
} as const
