/*
 * Supplies the words and phrases of a writer that works without a model: corrections, synonyms,
 * fillers, tones, translations and the forms of posts. These are constants, built once when the
 * module loads. The tables meet in one text: a correction may yield a word that the fillers, tones
 * or dictionary look for, so spellings have to agree between them. A word found in a text is
 * lower-cased before its replacement is looked up, so a key with a capital would have no effect.
 */
import { PEOPLE } from "../../sample/facts.ts";

// All that the scripted writer knows. Every key is in lower case.

export type Replacements = Readonly<Record<string, string>>;

export interface Tone {
  words: Replacements;
  closing: string;
}

/** "Вера" is also a plain word. */
const NAMES = [
  ...Object.values(PEOPLE).flatMap(({ firstName, lastName }) => (lastName ? [firstName, lastName] : [])),
  ...["Москва", "Москве", "Казань", "Казани", "Мурманск", "Мурманске", "Тюмень", "Тюмени", "Псков", "Пскове"],
];

/**
 * Names are spread in first, under their lower-case form, so «москва» becomes «Москва»; a later
 * key of the same spelling would win. A text can be corrected more than once, so a value should
 * not hold another key, or the next pass would change it again.
 */
export const SPELLING: Replacements = {
  ...Object.fromEntries(NAMES.map((name) => [name.toLowerCase(), name])),
  превет: "привет",
  здраствуйте: "здравствуйте",
  пожалуста: "пожалуйста",
  пожалуйсто: "пожалуйста",
  спосибо: "спасибо",
  извените: "извините",
  колеги: "коллеги",
  сдесь: "здесь",
  зделать: "сделать",
  зделаю: "сделаю",
  зделал: "сделал",
  седня: "сегодня",
  севодня: "сегодня",
  щас: "сейчас",
  ваще: "вообще",
  вообщем: "в общем",
  врятли: "вряд ли",
  будующем: "будущем",
  следущий: "следующий",
  следущей: "следующей",
  учавствовать: "участвовать",
  рассчет: "расчёт",
  еще: "ещё",
  отчет: "отчёт",
  счет: "счёт",
  "из за": "из-за",
  "что нибудь": "что-нибудь",
  "кто нибудь": "кто-нибудь",
  незнаю: "не знаю",
  немогу: "не могу",
  чтоб: "чтобы",
  спс: "спасибо",
  пж: "пожалуйста",
  плз: "пожалуйста",
};

/**
 * Applied in one pass, so «надо» becomes «нужно» and stops there, though «нужно» has a row of its
 * own. The last row varies the closing of an announcement post. This comes after translation,
 * where it touches just the words left in Russian.
 */
export const SYNONYMS: Replacements = {
  привет: "добрый день",
  здравствуйте: "добрый день",
  коллеги: "команда",
  спасибо: "благодарю",
  но: "однако",
  "потому что": "так как",
  нужно: "необходимо",
  надо: "нужно",
  очень: "весьма",
  готов: "подготовлен",
  готова: "подготовлена",
  сделаю: "подготовлю",
  пришлю: "отправлю",
  посмотрите: "взгляните",
  проверьте: "перепроверьте",
  "следите за новостями": "подробности — совсем скоро",
};

/**
 * These go into a regular expression without escaping, so an entry must not contain its special
 * characters. An entry is cut along with the space after it, and stays before a full stop.
 * «Вообщем, план готов» is first corrected to «В общем, план готов.» and then cut to «План готов.»
 */
export const FILLERS = [
  "в общем",
  "на самом деле",
  "как бы",
  "в принципе",
  "честно говоря",
  "собственно",
  "кстати",
  "вообще",
  "просто",
  "очень",
  "типа",
  "ну",
];

/**
 * The keys are the tones an order can name and the styles read from its instructions; an unlisted
 * one changes nothing. Formal turns «Привет, скинь отчёт.» into «Здравствуйте, направьте отчёт.»,
 * while «План готов.» has no such word and gets the closing as a paragraph of its own.
 */
export const TONES: Readonly<Record<string, Tone>> = {
  formal: {
    words: {
      привет: "здравствуйте",
      пока: "до свидания",
      ребята: "коллеги",
      давай: "давайте",
      скинь: "направьте",
      глянь: "посмотрите",
      посмотри: "посмотрите",
      ты: "вы",
      тебе: "вам",
      тебя: "вас",
      надо: "необходимо",
      ок: "хорошо",
      чинить: "исправить",
      просел: "отстаёт от плана",
      спасибо: "благодарю",
    },
    closing: "Благодарю за внимание.",
  },
  positive: {
    words: {
      проблема: "задача",
      проблемы: "задачи",
      плохо: "есть куда расти",
      "не успеваем": "скоро наверстаем",
      сложно: "интересно",
      просел: "может прибавить",
    },
    closing: "Всё получится!",
  },
  friendly: {
    words: {
      здравствуйте: "привет",
      "добрый день": "привет",
      коллеги: "друзья",
      необходимо: "нужно",
      благодарю: "спасибо",
      направьте: "пришлите",
    },
    closing: "Если что, я рядом 🙂",
  },
  confident: {
    words: {
      наверное: "точно",
      кажется: "очевидно",
      возможно: "безусловно",
      "может быть": "безусловно",
      "постараюсь сделать": "сделаю",
      "попробую сделать": "сделаю",
    },
    closing: "Беру это на себя.",
  },
};

/**
 * The position here picks the dictionary column, counted after the Russian one: chinese has index
 * 2, so column 3, and «привет» gives 你好. Reordering these names without the columns would mix up
 * the languages. A row that lacks a column leaves its word in Russian.
 */
export const LANGUAGES = ["english", "spanish", "chinese", "arabic"];

/** Russian, then the languages in their order. */
export const DICTIONARY = `
добрый день|good afternoon|buenas tardes|下午好|مساء الخير
доброе утро|good morning|buenos días|早上好|صباح الخير
благодарю за внимание|thank you for your attention|gracias por su atención|感谢关注|شكرا على اهتمامكم
привет|hello|hola|你好|مرحبا
здравствуйте|hello|hola|您好|السلام عليكم
спасибо|thank you|gracias|谢谢|شكرا
пожалуйста|please|por favor|请|من فضلك
коллеги|colleagues|colegas|同事们|زملائي
друзья|friends|amigos|朋友们|أصدقائي
да|yes|sí|是|نعم
нет|no|no|不|لا
не|not|no|不|لا
и|and|y|和|و
но|but|pero|但是|لكن
что|that|que|那|أن
в|at|a|在|في
до|before|antes de|之前|قبل
я|I|yo|我|أنا
мы|we|nosotros|我们|نحن
вы|you|usted|您|أنتم
всё|everything|todo|一切|كل شيء
уже|already|ya|已经|بالفعل
сегодня|today|hoy|今天|اليوم
завтра|tomorrow|mañana|明天|غدا
вчера|yesterday|ayer|昨天|أمس
сейчас|now|ahora|现在|الآن
пятницы|Friday|el viernes|星期五|الجمعة
июня|June|de junio|六月|يونيو
встреча|the meeting|la reunión|会议|الاجتماع
отчёт|the report|el informe|报告|التقرير
план|the plan|el plan|计划|الخطة
карта|the card|la tarjeta|卡|البطاقة
запуск|the launch|el lanzamiento|发布|الإطلاق
пилот|the pilot|el piloto|试点|التجربة
банк|the bank|el banco|银行|البنك
клиент|the client|el cliente|客户|العميل
документы|the documents|los documentos|文件|المستندات
вопросы|questions|preguntas|问题|أسئلة
готов|is ready|está listo|准备好了|جاهز
готова|is ready|está lista|准备好了|جاهزة
готово|is ready|está listo|准备好了|جاهز
будет|will be|será|将|سيكون
пришлю|I will send|enviaré|我会发送|سأرسل
сделаю|I will do it|lo haré|我会做|سأفعل
посмотрите|take a look|mire|请看|انظروا
хорошо|good|bien|好|حسنا`
  .trim()
  .split("\n")
  .map((line) => line.split("|"));

/** By a post's purpose: its sign, its last line, and how the notes are listed. */
export const POST_FORMS: Readonly<Record<string, { emoji: string; closing: string; bullet?: "-" | "1." }>> = {
  announcement: { emoji: "📣", closing: "Следите за новостями." },
  event: { emoji: "🗓", closing: "Приходите, будем рады." },
  guide: { emoji: "🧭", closing: "Сохраните, чтобы не потерять.", bullet: "1." },
  discussion: { emoji: "💬", closing: "А что думаете вы?" },
  offer: { emoji: "🤝", closing: "Напишите, если интересно." },
  story: { emoji: "✨", closing: "Спасибо всем, кто участвовал." },
  opinion: { emoji: "💡", closing: "Готовы обсудить." },
  digest: { emoji: "📰", closing: "До следующего выпуска.", bullet: "-" },
  notice: { emoji: "❗", closing: "Просим отнестись внимательно." },
};
