/** Why the program cannot start. */
export const start = {
  noDataFolder: 'Orvelle verilerini kaydedecek bir yer bulamadı: {{reason}}. ORVELLE_USER_DATA ayarına, bu bilgisayarda yazma izniniz olan bir klasörü verin.',
  notAnswering: 'Orvelle zaten çalışıyor ama yanıt vermiyor. Önce onu kapatın, sonra yeniden başlatın.',
  noLoopback: 'Orvelle kendi pencerelerine 127.0.0.1 adresinden ulaşır, ancak bu adres bu bilgisayarda çalışmıyor. Geri döngü ağı kapalı olabilir (Linux\'ta "ip link set lo up" komutu açar) veya bir güvenlik duvarı engelliyor olabilir.',
  noBrowser: 'Orvelle için bilgisayarda Chrome, Edge veya Chromium kurulu olmalıdır (Flatpak olarak değil).',
  /** The reasons are texts from below, one for each browser. */
  noBrowserWorks: 'Orvelle pencerelerini kurulu bir tarayıcıyla gösterir, ancak bu bilgisayardaki hiçbir tarayıcı şu anda bunu yapamıyor.\n\n{{reasons}}\n\nÇözüm: Başka bir tarayıcı (Chrome, Edge veya Chromium) kurun ya da bu iletiyi bilgisayarınızdan sorumlu kişiye gösterin.',
  browserNotStarted: '"{{program}}" tarayıcısı başlatılamıyor.',
  browserEnded: '{{browser}} açılır açılmaz kapandı. ORVELLE_BROWSER_LOG=1 ayarıyla tarayıcının ne yazdığını görebilirsiniz.',
  browserEndedSaying: '{{browser}} açılır açılmaz kapandı. Tarayıcının iletisi: {{words}}',
  browserSilent: '{{browser}} yanıt vermiyor. Meşgul veya bozulmuş olabilir: Bilgisayarı yeniden başlatın ya da tarayıcıyı yeniden kurun.',
  browserTooOld: '{{browser}} çok eski. Tarayıcıyı güncelleyin: Orvelle için {{oldest}} veya daha yeni bir sürüm gerekir.',
  browserRefused: '{{browser}} Orvelle sayfalarını göstermiyor. Bu bilgisayardaki bir ilke buna izin vermiyor olabilir.',
  addressForbidden: '{{browser}}: "URLBlocklist" ilkesi, bu bilgisayarın kendisinden gelen Orvelle sayfalarını engelliyor. Bir yönetici, "URLAllowlist" ilkesine "orvelle.localhost" ekleyerek bunlara izin verebilir.',
  controlForbidden: '{{browser}}: "RemoteDebuggingAllowed" ilkesi, başka programların bu tarayıcıyı kullanmasını yasaklıyor. Orvelle için bir yöneticinin buna izin vermesi gerekir.',
  cookiesForbidden: '{{browser}}: "DefaultCookiesSetting" ilkesi, sayfaların bu bilgisayarda ayarlarınız dahil hiçbir şey saklamasına izin vermiyor. Bir yönetici, "CookiesAllowedForUrls" ilkesine "http://orvelle.localhost" ekleyerek yalnızca Orvelle için izin verebilir.',
  folderPrescribed: '{{browser}}: "UserDataDir" ilkesi, bu tarayıcının sakladığı her şey için tek bir klasör zorunlu kılıyor. Orvelle için ayrı bir klasör gerekir, yoksa ayarları sizinkilerle karışır.',
  signInForced: '{{browser}}: "BrowserSignin" ilkesi, oturum açmamış hiç kimsenin bu tarayıcıyı kullanmasına izin vermiyor. Orvelle hesap gerektirmez ve hiçbir zaman oturum açmaz.',
  toolsForbidden: '{{browser}}: "DeveloperToolsAvailability" ilkesi, Orvelle\'in pencerelerini açması için gerekeni yasaklıyor. Bir yönetici, "DeveloperToolsAvailabilityAllowlist" ilkesine "orvelle.localhost" ve "about:*" ekleyerek yalnızca Orvelle için izin verebilir.',
  late: 'Orvelle penceresi henüz açılmadı. Yavaş veya meşgul bir bilgisayarda biraz sonra açılabilir.\n\nAçılmazsa: Orvelle\'i kapatıp yeniden başlatın. Pencere yine gelmezse bu bilgisayardaki bir ilke buna izin vermiyor olabilir. Başka bir tarayıcı (Chrome, Edge veya Chromium) kurun ya da bu iletiyi bilgisayarınızdan sorumlu kişiye gösterin: Tarayıcının http://orvelle.localhost adresinde betik çalıştırmasına izin verilmelidir.',
  end: 'Orvelle\'i kapat',
  wait: 'Beklemeye devam et',
} as const
