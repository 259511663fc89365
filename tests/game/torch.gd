class_name Torch
extends TWBeacon
