import type { Page } from "playwright-core";

/** Attach it before the page is loaded. Answers a function that counts the decoded files still held. */
export async function countDecodedAudio(page: Page) {
  await page.addInitScript(`{
    window.decoded = [];
    const { decodeAudioData } = BaseAudioContext.prototype;
    BaseAudioContext.prototype.decodeAudioData = async function (bytes) {
      const audio = await decodeAudioData.call(this, bytes);
      decoded.push(new WeakRef(audio));
      return audio;
    };
  }`);
  return async () => {
    await page.requestGC();
    return page.evaluate<number>("decoded.filter((audio) => audio.deref()).length");
  };
}
