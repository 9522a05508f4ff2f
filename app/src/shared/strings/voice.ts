import type { Strings } from './entry.ts';

export const voiceStrings: Strings = {
  'voice.micDenied': {
    ru: 'Система не даёт доступа к микрофону. Разрешите его для VARNOLT в настройках конфиденциальности.',
    en: 'The system denies access to the microphone. Allow it for VARNOLT in the privacy settings.',
    hy: 'Համակարգը թույլ չի տալիս օգտվել խոսափողից։ Թույլատրեք այն VARNOLT-ի համար գաղտնիության կարգավորումներում։',
  },
  'voice.micNoAccess': {
    ru: 'Не удалось включить микрофон. Проверьте, подключён ли он и какой выбран в настройках голоса.',
    en: 'The microphone could not be opened. Check that it is plugged in, and which one the voice settings name.',
    hy: 'Չհաջողվեց միացնել խոսափողը։ Ստուգեք՝ արդյոք այն միացված է, և որն է ընտրված ձայնի կարգավորումներում։',
  },
};
