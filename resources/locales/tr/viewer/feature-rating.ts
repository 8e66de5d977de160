export const featureRating = {
  title: {
    '3d': '3B hacim görünümü nasıldı?',
    volume_measure: 'Hacim ölçümü nasıldı?',
  },
  subtitle: "Görüşünüz bizim için çok değerli; 3B'yi sizinle birlikte geliştiriyoruz.",
  button: {
    '3d': '3B hacim hakkında ne düşündüğünüzü yazın — bizim için çok değerli',
    volume_measure: 'Hacim ölçümü hakkında ne düşündüğünüzü yazın — bizim için çok değerli',
  },
  starsLabel: 'Puan',
  starAria_one: '{{count}} yıldız',
  starAria_other: '{{count}} yıldız',
  commentLabel: 'Yorum',
  commentPlaceholder: 'İsteğe bağlı: neyi beğendiniz, neyi düzeltelim?',
  privacy: 'Yalnızca puanınız ve yazdığınız yorum gönderilir; görüntü, hasta bilgisi veya dosya yolu gönderilmez. Yoruma hasta bilgisi yazmayın.',
  send: 'Gönder',
  later: 'Daha sonra',
  never: 'Bir daha gösterme',
  close: 'Kapat',
} as const
