// The bot's double of the demo. It runs outside the demo's own network, where a browser reaches its page.
import { startBot } from '../doubles/bot.ts';
import { serveBotPage } from '../doubles/bot-page.ts';

const bot = await startBot(process.env.VARNOLT_LIVE_SESSION_SOCKET as string);
const { url } = await serveBotPage(bot);
process.send?.(url);
// When the demo is gone, however it went, so is the double.
process.on('disconnect', () => process.exit(0));
