import type { Request } from "express";
import { trackedAsyncHandler } from "../frame/api-activity";

/** The handler of a route that answers with the result of its work and nothing else. */
export function answerJson<Params = Request["params"]>(
  work: (request: Request<Params>) => Promise<object>,
  status = 200,
) {
  return trackedAsyncHandler<Params>(async (request, response) => {
    const json = JSON.stringify(await work(request));
    // Express's `json` would parse the content type and write it anew for every answer.
    response.status(status).setHeader("Content-Type", "application/json; charset=utf-8").end(json);
  });
}
