export const closeRating = {
  title: "Orvelle'i nasıl buldunuz?",
  subtitle: 'Tek bir tıklama onu geliştirmemize yardımcı olur.',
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
