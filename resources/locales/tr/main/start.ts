/** Why the program cannot start. */
export const start = {
  noDataFolder: 'Orvelle verilerini kaydedecek bir yer bulamadı: {{reason}}. ORVELLE_USER_DATA ayarına, yazma izniniz olan bir klasörü verin.',
  notAnswering: 'Orvelle zaten çalışıyor ama yanıt vermiyor. Önce onu kapatın, sonra yeniden başlatın.',
  noLoopback: 'Orvelle kendi pencerelerine 127.0.0.1 adresinden ulaşır, ancak bu adres bu bilgisayarda çalışmıyor. Geri döngü ağı kapalı olabilir (Linux\'ta "ip link set lo up" komutu açar) veya bir güvenlik duvarı engelliyor olabilir.',
  noBrowser: 'Orvelle için bilgisayarda Chrome, Edge veya Chromium kurulu olmalıdır.',
  browserNotStarted: '"{{program}}" tarayıcısı başlatılamıyor. ORVELLE_BROWSER ayarına başka bir Chrome, Edge veya Chromium programının dosyasını verin.',
  browserEnded: 'Tarayıcı açılır açılmaz kapandı. ORVELLE_BROWSER ayarına başka bir Chrome, Edge veya Chromium programının dosyasını verin ya da tarayıcının ne yazdığını görmek için ORVELLE_BROWSER_LOG=1 ayarını kullanın.',
  browserRefused: 'Tarayıcı Orvelle sayfalarını göstermiyor; bu bilgisayardaki bir ilke buna izin vermiyor olabilir. ORVELLE_BROWSER ayarına başka bir Chrome, Edge veya Chromium programının dosyasını verin.',
} as const
