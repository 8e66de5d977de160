export const whatsNewModal = {
  title: 'Yenilikler',
  version: 'Sürüm {{version}}',
  close: 'Kapat',
  doNotShowAgain: 'Bir daha gösterme',
  openHelp: 'Yardımı aç',
  volume: {
    title: 'Hacim ölçümü',
    intro: 'Bir bulgunun büyüklüğünü cm³ olarak ölçün.',
    b1: 'ABC/2: üç çap ile hızlı tahmin.',
    b2: 'Kesit kesit çizim: kenarı bazı kesitlerde çizin, ötekiler doldurulur.',
    b3: 'Yarı otomatik: bulgunun içine tıklayın, bölge kendiliğinden büyüsün.',
    b4: "Kaydetmeden önce sonucu 3B'de kontrol edin.",
    b5: 'Kaydedilen ölçümler bu bilgisayarda kalır ve tetkikle birlikte yeniden açılır.',
  },
  tof: {
    title: "Damarlar 3B'de",
    intro: 'MR anjiyografi (TOF, MRA, MRV) 3B penceresinde damar olarak açılır.',
    b1: 'MIP en parlak noktaları gösterir, damarlar öne çıkar.',
    b2: 'Onları serbestçe döndürün veya standart bir görünüme geçin.',
    b3: 'Önde kalan yapıları kesip kaldırın.',
  },
} as const
