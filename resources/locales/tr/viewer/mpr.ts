export const mpr = {
  planes: {
    axial: 'Aksiyel',
    sagittal: 'Sagital',
    coronal: 'Koronal',
  },
  errors: {
    load_failed: 'Bu seri MPR için yüklenemedi.',
    openFailed: 'MPR açılamadı. Kesit görünümüne dönülüyor.',
    unsupported_modality: 'Bu modalitede MPR kullanılamaz.',
    localizer_series: 'Topogram veya lokalizer serileri MPR için kullanılamaz.',
    too_few_slices: 'Bu seri MPR için çok kısa (en az {{min}} kesit gerekir).',
    missing_pixel_data: 'Bazı kesitlerin görüntü verisi eksik.',
    inconsistent_geometry: 'Kesit geometrisi tutarsız — MPR oluşturulamaz.',
    geometry: 'Bu seri MPR / 3B için uygun değil: kesit konum bilgisi eksik veya bozuk. 2B görüntüleme çalışmaya devam eder.',
    bad_spacing: 'Bu seride kesit aralığı hesaplanamıyor.',
    irregular_spacing: 'Kesit aralığı düzensiz (eksik veya eşit aralıklı olmayan kesitler); MPR ve 3B bozuk görünür, ölçümler yanlış çıkar.',
    duplicate_positions: 'Bu seride aynı kesit konumu birden çok kez var (birkaç zaman noktası veya çekim); MPR ve 3B kullanılamaz. Bunun yerine tek bir fazı veya çekimi açın.',
    mr_thick_slices: '3B için ince MR kesitleri (2 mm veya daha ince) gerekir. Bu serinin kesitleri kalın olduğundan 3B görüntü basamaklı görünür.',
    mr_too_few_slices: '3B için en az 60 MR kesiti gerekir.',
    mr_derived_series: "Bu seri cihazın oluşturduğu bir MIP'tir: her görüntü zaten bir izdüşümdür, 3B'ye dönüştürülemez. 3B için özgün seriyi açın.",
  },
} as const
