export const firstLaunch = {
  privacyTitle: 'Görüntüleriniz sizde kalır',
  privacyBullets: [
    'Görüntüler <strong>bu bilgisayarda</strong> açılır, hiçbir yere gönderilmez.',
    '<strong>Hesap</strong> veya internet bağlantısı gerekmez.',
    'Anonim kullanım istatistikleri gönderilebilir; <strong>hasta bilgisi</strong>, dosya adı veya ölçüm değeri <strong>asla gönderilmez</strong>.',
  ],
  disclaimer: 'Orvelle <strong>onaylı bir tıbbi cihaz değildir</strong>. Tanı veya tedavi kararı için kullanmayın; gördüklerinizi doktorunuza sorun.',
  eulaNotice: "Devam ederek Orvelle'i kendi sorumluluğunuzda kullandığınızı kabul edersiniz.",
  accept: 'Anladım, devam et',
} as const
