import { Router } from "express";
import type { UpdateController } from "../services/app-updater";

export function createUpdatesRouter(updater: UpdateController): Router {
  return Router().get("/", (_request, response) => {
    response.json(updater.snapshot());
  });
}
