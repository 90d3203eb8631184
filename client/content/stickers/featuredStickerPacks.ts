export interface FeaturedStickerPack {
  /** The pack's short name in Telegram. */
  readonly ref: string;
  readonly title: string;
  readonly url: string;
  readonly subtitle: string;
  readonly preview: readonly string[];
  readonly tags: readonly string[];
}

export const PACK_LINK_DOMAIN = "t.me";

/** Packs that can be imported without knowing their link. */
export const featuredStickerPacks: readonly FeaturedStickerPack[] = [
  featured("northern_beasts", "Северные звери", "🦊 🐻 🦉", "звери зима милые"),
  featured("meeting_cat", "Кот на совещании", "🐱 😼 😿", "звери котики работа"),
  featured("raccoon_accountant", "Енот-бухгалтер", "🦝 🧮 📊", "звери отчёты работа"),
  featured("branch_weekdays", "Будни отделения", "☕ 🏦 💳", "офис кофе клиенты"),
  featured("release_day", "Релиз", "🚀 🐞 ✅", "разработка запуск баги"),
  featured("altai_trip", "Алтай", "🏔️ 🌲 ⛺", "горы природа отпуск"),
  featured("polar_night", "Полярная ночь", "🌌 ❄️ 🌙", "север зима сияние"),
  featured("duty_owl", "Сова на дежурстве", "🦉 🔦 📟", "звери смена ночь"),
  featured("deadline_snail", "Улитка и дедлайн", "🐌 ⏰ 📅", "сроки работа юмор"),
  featured("office_corgi", "Офисный корги", "🐶 🦴 🐾", "звери собаки офис"),
  featured("sleepy_kittens", "Сонные котики", "😺 💤 🧶", "звери сон милые"),
  featured("lunch_break", "Обеденный перерыв", "🥟 🍲 🥐", "еда обед пельмени"),
  featured("tea_party", "Чаепитие", "🫖 🍪 🍋", "чай перерыв уют"),
  featured("team_birthday", "День рождения", "🎂 🎈 🎁", "праздник поздравления торт"),
  featured("new_year_office", "Новый год в офисе", "🎄 🍊 ⛄", "праздник зима мандарины"),
  featured("support_penguin", "Пингвин из поддержки", "🐧 🎧 💬", "звери поддержка клиенты"),
  featured("polite_robot", "Вежливый робот", "🤖 ⚙️ 🔋", "роботы техника ответы"),
  featured("house_plants", "Цветы на подоконнике", "🌵 🪴 🌷", "растения офис уют"),
  featured("weekend_dacha", "На даче", "🍓 🌻 🥒", "лето выходные огород"),
  featured("morning_run", "Утренняя пробежка", "👟 🏅 🚲", "спорт утро бег"),
  featured("business_trip", "Командировка", "🧳 ✈️ 🚆", "дорога поезд работа"),
  featured("calm_seal", "Спокойная нерпа", "🦭 🌊 🐟", "звери байкал дзен"),
  featured("chess_club", "Шахматный клуб", "♟️ 👑 🐴", "игры шахматы стратегия"),
  featured("orbit_crew", "На орбите", "🛰️ 🪐 👽", "космос наука звёзды"),
];

function featured(ref: string, title: string, preview: string, words: string): FeaturedStickerPack {
  const tags = words.split(" ");
  return {
    ref,
    title,
    url: `https://${PACK_LINK_DOMAIN}/addstickers/${ref}`,
    subtitle: tags.slice(0, 4).join(" · "),
    preview: preview.split(" "),
    tags,
  };
}
