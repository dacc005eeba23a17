import { resourcePath } from "../../frame/application-paths";
import { type Child, launchChild } from "../../frame/child-processes";
import { isLoopbackHttp } from "../../frame/loopback";
import { deferred } from "../../frame/waiting";
import { shipsStandInLock } from "../lock";
import { DownloadError } from "./download-error";

const HUGGING_FACE_URL = "https://huggingface.co";

let standIn: { child: Child; url: Promise<string> } | undefined;

/**
 * Where the files of the shipped lock are. The stand-in's lock belongs to the stand-in hub, which
 * starts at the first request unless a test names its own in TOLMIRA_MODEL_HUB_URL. With the real
 * lock the environment isn't asked, so it can't lead a token anywhere.
 */
export async function modelHubUrl({ isStandIn = shipsStandInLock() } = {}): Promise<string> {
  if (!isStandIn) return HUGGING_FACE_URL;
  const named = process.env.TOLMIRA_MODEL_HUB_URL;
  if (named) return loopbackOrigin(named);
  standIn ??= launchStandIn();
  return standIn.url;
}

export async function stopStandInHub() {
  await standIn?.child.stop();
}

function launchStandIn() {
  const firstLine = deferred<string>();
  const child = launchChild({
    name: "model-hub",
    command: resourcePath("model-hub", "tolmira-model-hub"),
    onLine(line, stream) {
      console.info(`[model-hub] ${line}`);
      if (stream === "stdout") firstLine.resolve(line);
    },
  });
  const ended = child.exited.then(({ error }) => {
    standIn = undefined;
    throw new Error("The model hub ended before it named its address.", { cause: error });
  });
  return { child, url: Promise.race([firstLine.promise.then(loopbackOrigin), ended]) };
}

function loopbackOrigin(address: string) {
  const url = URL.parse(address);
  if (!url || !isLoopbackHttp(url)) {
    throw new DownloadError("The stand-in model hub must have a loopback address.", "hub");
  }
  return url.origin;
}
